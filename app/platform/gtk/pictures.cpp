/*
 * Draws a coloured background and, on it, one picture for each channel. place_picture creates a
 * channel and notes where its picture goes next, show_pixels gives it pixels, and
 * on_page_repainted puts the noted place into effect. Drawing uses only the current place, so a
 * picture doesn't run ahead of the page. The sent pixels are kept beside the texture, because a
 * new size needs a new texture.
 */
#include "platform/gtk/pictures.h"

#include <utility>

#include "platform/shrunk.h"

namespace app {

namespace {

struct Picture {
    PageBytes source;               // as it was sent
    GdkTexture* texture = nullptr;  // made for the current place
    bool is_new = false;            // not shown yet
    graphene_rect_t frame = {}, clip = {};
    graphene_rect_t next_frame = {}, next_clip = {};
};

}  // namespace

// GObject allocates this filled with zeros and runs no C++ constructors, so the map is a pointer
// that pictures_init fills. The parent must come first, since the widget and this struct are cast
// into each other.
struct Pictures {
    GtkWidget parent_instance;
    std::map<uint64_t, Picture>* pictures;
    uint32_t color;
    uint64_t drawn;
};

namespace {

using PicturesClass = GtkWidgetClass;
// The macro expects a class struct of this name. The widget adds nothing to its parent's, so the
// alias above is enough.
G_DEFINE_TYPE(Pictures, pictures, GTK_TYPE_WIDGET)

void pictures_init(Pictures* self) {
    self->pictures = new std::map<uint64_t, Picture>;
}

// Later channels cover earlier ones, since the map is sorted by channel.
void snapshot_pictures(GtkWidget* widget, GtkSnapshot* snapshot) {
    auto* self = reinterpret_cast<Pictures*>(widget);
    const graphene_rect_t all = {{0, 0},
                                 {float(gtk_widget_get_width(widget)), float(gtk_widget_get_height(widget))}};
    const uint32_t rgb = self->color;
    // Shifts bind more tightly than `&`: 0xff8000 gives 255, 128 and 0, thus 1, about 0.5 and 0.
    const GdkRGBA color = {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255,
                           1};
    gtk_snapshot_append_color(snapshot, &color, &all);
    for (auto& [channel, picture] : *self->pictures) {
        // A picture that is skipped here stays new, so it is counted when it first becomes
        // visible.
        if (!picture.texture || picture.clip.size.width <= 0 || picture.clip.size.height <= 0) continue;
        gtk_snapshot_push_clip(snapshot, &picture.clip);
        gtk_snapshot_append_texture(snapshot, picture.texture, &picture.frame);
        gtk_snapshot_pop(snapshot);
        // Adds one at the first drawing of new pixels and nothing when they are drawn again.
        self->drawn += std::exchange(picture.is_new, false);
    }
}

void finalize_pictures(GObject* object) {
    auto* self = reinterpret_cast<Pictures*>(object);
    // The map holds plain pointers, so deleting it wouldn't release the textures. The parent's
    // finalize comes last because it frees the widget itself.
    for (auto& [channel, picture] : *self->pictures) g_clear_object(&picture.texture);
    delete self->pictures;
    G_OBJECT_CLASS(pictures_parent_class)->finalize(object);
}

void pictures_class_init(PicturesClass* type) {
    type->snapshot = snapshot_pictures;
    G_OBJECT_CLASS(type)->finalize = finalize_pictures;
}

// The texture shares the pixels. Films are opaque, so their pixels can be declared as premultiplied, which
// saves GTK a conversion.
void make_texture(Pictures* self, Picture& picture) {
    // Frames are in logical units: 400 x 225 at a scale of 2 asks for 800 x 450 pixels.
    const double scale = gtk_widget_get_scale_factor(widget_of(self));
    const auto& [width, height] = picture.frame.size;
    const PageBytes bytes = shrunk(picture.source, width * scale, height * scale);
    using Pixels = std::shared_ptr<const uint8_t>;
    // This copy of the shared pointer keeps the pixels alive until GTK frees the data, even if the
    // source has been replaced by then.
    auto* pixels = new Pixels(bytes.pixels);
    GBytes* data = g_bytes_new_with_free_func(
        pixels->get(), bytes.pixel_bytes(), [](gpointer pixels) { delete static_cast<Pixels*>(pixels); },
        pixels);
    g_clear_object(&picture.texture);
    picture.texture =
        gdk_memory_texture_new(int(bytes.width), int(bytes.height), GDK_MEMORY_R8G8B8A8_PREMULTIPLIED, data,
                               bytes.width * size_t(4));
    // The texture holds its own reference.
    g_bytes_unref(data);
}

}  // namespace

Pictures* new_pictures() {
    return static_cast<Pictures*>(g_object_new(pictures_get_type(), nullptr));
}

void set_pictures_color(Pictures* self, uint32_t rgb) {
    if (self->color == rgb) return;
    self->color = rgb;
    gtk_widget_queue_draw(widget_of(self));
}

uint32_t pictures_color(const Pictures* self) {
    return self->color;
}

void place_picture(Pictures* self, uint64_t channel, const graphene_rect_t& frame,
                   const graphene_rect_t& clip) {
    // Only this creates channels. show_pixels ignores unknown ones, so pixels that arrive after a
    // removal don't bring a picture back.
    Picture& picture = (*self->pictures)[channel];
    picture.next_frame = frame;
    picture.next_clip = clip;
}

void remove_picture(Pictures* self, uint64_t channel) {
    const auto at = self->pictures->find(channel);
    if (at == self->pictures->end()) return;
    g_clear_object(&at->second.texture);
    self->pictures->erase(at);
    gtk_widget_queue_draw(widget_of(self));
}

// Fetches the first entry anew each time, because removing it invalidates its iterator.
void remove_all_pictures(Pictures* self) {
    while (!self->pictures->empty()) remove_picture(self, self->pictures->begin()->first);
}

void show_pixels(Pictures* self, uint64_t channel, PageBytes& bytes) {
    const auto at = self->pictures->find(channel);
    // Pixels that aren't used stay with the caller.
    if (at == self->pictures->end() || !bytes.pixels) return;
    Picture& picture = at->second;
    picture.source = {.pixels = std::move(bytes.pixels), .width = bytes.width, .height = bytes.height};
    // Made for the current frame. If another size is already noted, on_page_repainted makes the
    // texture again.
    make_texture(self, picture);
    picture.is_new = true;
    gtk_widget_queue_draw(widget_of(self));
}

uint64_t drawn_pictures(const Pictures* self) {
    return self->drawn;
}

void on_page_repainted(Pictures* self) {
    bool moved = false;
    for (auto& [channel, picture] : *self->pictures) {
        // Must be compared before the current frame is overwritten below. A picture that only
        // moved keeps its texture.
        const bool resized = !graphene_size_equal(&picture.frame.size, &picture.next_frame.size);
        moved |= !graphene_rect_equal(&picture.frame, &picture.next_frame) ||
                 !graphene_rect_equal(&picture.clip, &picture.next_clip);
        picture.frame = picture.next_frame;
        picture.clip = picture.next_clip;
        if (resized && picture.source.pixels) make_texture(self, picture);
    }
    if (moved) gtk_widget_queue_draw(widget_of(self));
}

}  // namespace app
