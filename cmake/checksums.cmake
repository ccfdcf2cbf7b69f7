# cmake -DFOLDER=... -DSUMS=... -P checksums.cmake
# Lists the checksums of all files below the folder. The list is written only when it differs from the last one.
file(GLOB_RECURSE files ${FOLDER}/*)
set(sums)
foreach(file ${files})
  file(SHA1 ${file} sum)
  string(APPEND sums "${sum} ${file}\n")
endforeach()
file(CONFIGURE OUTPUT ${SUMS} CONTENT "${sums}" @ONLY)
