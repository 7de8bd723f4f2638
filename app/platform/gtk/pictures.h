// The widget beneath a page, with the window's colour and the pictures that are visible where the page is
// transparent.
#pragma once

#include <gtk/gtk.h>

#include "command/events.h"

namespace app {

struct Pictures;

Pictures* new_pictures();
inline GtkWidget* widget_of(Pictures* pictures) {
    return reinterpret_cast<GtkWidget*>(pictures);
}

void set_pictures_color(Pictures* pictures, uint32_t rgb);
uint32_t pictures_color(const Pictures* pictures);

// Places the picture of a channel. It moves with the page's next repaint, so that both stay aligned.
void place_picture(Pictures* pictures, uint64_t channel, const graphene_rect_t& frame,
                   const graphene_rect_t& clip);
void remove_picture(Pictures* pictures, uint64_t channel);
void remove_all_pictures(Pictures* pictures);
// Takes over the pixels; the head stays.
void show_pixels(Pictures* pictures, uint64_t channel, PageBytes& bytes);

// How many pictures the window has drawn since it opened.
uint64_t drawn_pictures(const Pictures* pictures);

void on_page_repainted(Pictures* pictures);

}  // namespace app
