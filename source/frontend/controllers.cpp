// Which controller makes which screen.
#include "interface/controller.h"
#include "interface/pip.h"

namespace {

template<class SCREEN>
std::unique_ptr<UI_SCREEN_CONTROLLER> make(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<SCREEN>(ui, layout);
}

}  // namespace

std::unique_ptr<UI_SCREEN_CONTROLLER> UI_SCREEN_CONTROLLER::Create(UI& ui, UI_LAYFILE& layout, int32_t kind)
{
    return kind == 17 ? make<UI_PIP_SCREEN>(ui, layout) : nullptr;
}
