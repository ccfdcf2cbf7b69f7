/*
 * Inverts the camera's matrix into its view matrix, then mirrors x by negating the first column.
 */
#include "render/cameras/cameras.h"

void VQ_CAMERA_updateView(VQ_Camera* camera)
{
    MTX_invertOrtho(&camera->matrix, &camera->view);
    for (auto& row : camera->view.m)
        row[0] = -row[0];
}
