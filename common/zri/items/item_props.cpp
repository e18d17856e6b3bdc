#include "common/zri/items/item_props.h"

#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

namespace {

// Copies a value unless it is `unset` and the mask does not ask for empty values.
template <class Value>
void copy_if_set(const Value& from, Value& to, const std::type_identity_t<Value>& unset, uint16_t mask)
{
    if ((mask & CopyOption::empty) || from != unset)
        to = from;
}

void assign_class(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    const bool wasPicture = to.item_class == ItemClass::picture;
    copy_if_set(from.item_class, to.item_class, ItemClass::set, mask);
    if (wasPicture && to.item_class != ItemClass::picture)
        to.text.clear(); // it was the name of the image
}

void assign_image(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    const bool withEmpty = mask & CopyOption::empty;
    if (withEmpty || from.image) {
        to.image = from.image;
        to.clip = from.clip;
        to.scale = from.scale;
        to.text = from.text;
    }
    if (withEmpty)
        to.transparency = from.transparency;
}

void assign_frame(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    copy_if_set(from.frame_width, to.frame_width, default_frame_width, mask);
    copy_if_set(from.ellipse, to.ellipse, false, mask);
}

void assign_pos(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    POINT corner{to.rect.left, to.rect.top};
    copy_if_set(from.rect.left, corner.x, 0, mask);
    copy_if_set(from.rect.top, corner.y, 0, mask);
    to.rect = rect_at(corner, rect_size(to.rect));
    to.clip = from.clip;
}

void assign_size(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    SIZE size = rect_size(to.rect);
    copy_if_set(from.width(), size.cx, 0, mask);
    copy_if_set(from.height(), size.cy, 0, mask);
    to.rect = resized_rect(to.rect, size);
}

void assign_text(const ZRItemProps& from, ZRItemProps& to, uint16_t mask)
{
    copy_if_set(from.text, to.text, {}, mask);
    copy_if_set(from.text_options, to.text_options, default_text_options, mask);
    copy_if_set(from.font, to.font, nullptr, mask);
}

} // namespace

void ZRItemProps::assign(ZRItemProps& target, uint16_t mask) const
{
    if (&target == this)
        return;
    if (mask & CopyOption::item_class)
        assign_class(*this, target, mask);
    if (mask & CopyOption::image)
        assign_image(*this, target, mask);
    if (mask & CopyOption::frame)
        assign_frame(*this, target, mask);
    if (mask & CopyOption::pos)
        assign_pos(*this, target, mask);
    if (mask & CopyOption::size)
        assign_size(*this, target, mask);
    if (mask & (CopyOption::color | CopyOption::text))
        copy_if_set(color, target.color, color_not_set, mask);
    if (mask & CopyOption::text)
        assign_text(*this, target, mask);
    if (mask & CopyOption::flags)
        copy_if_set(flags, target.flags, 0, mask);
    if (mask & CopyOption::angle)
        target.angle = angle;
    if (mask & CopyOption::transparency)
        target.transparency = transparency;
    copy_if_set(focus_margin, target.focus_margin, {}, mask);
}

uint16_t ZRItemProps::diff(const ZRItemProps& other) const
{
    uint16_t groups = 0;
    const auto note = [&](bool differs, uint16_t mask) { groups |= differs ? mask : 0; };
    note(item_class != other.item_class, CopyOption::item_class);
    note(image != other.image || scale != other.scale, CopyOption::image);
    note(clip != other.clip, CopyOption::image | CopyOption::pos);
    note(text != other.text, CopyOption::image | CopyOption::text);
    note(transparency != other.transparency, CopyOption::image | CopyOption::transparency);
    note(frame_width != other.frame_width || ellipse != other.ellipse, CopyOption::frame);
    note(rect.left != other.rect.left || rect.top != other.rect.top, CopyOption::pos);
    note(width() != other.width() || height() != other.height(), CopyOption::size);
    note(color != other.color, CopyOption::color);
    note(text_options != other.text_options || font != other.font, CopyOption::text);
    note(flags != other.flags, CopyOption::flags);
    note(angle != other.angle, CopyOption::angle);
    return groups;
}

} // namespace ZRILibrary
