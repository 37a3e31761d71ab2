// webkitgtk_window PAGE: the same as window.c, by WebKitGTK.
#include <webkit2/webkit2.h>

int main(int count, char** words) {
    gtk_init(&count, &words);
    if (count != 2) return 1;
    GtkWidget* const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget* const view = webkit_web_view_new();
    // Where there is no graphics hardware, that is the quicker way.
    webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(WEBKIT_WEB_VIEW(view)),
                                                     WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    gtk_window_set_default_size(GTK_WINDOW(window), 900, 560);
    gtk_container_add(GTK_CONTAINER(window), view);
    g_signal_connect(window, "destroy", G_CALLBACK(gtk_main_quit), NULL);
    webkit_web_view_load_uri(WEBKIT_WEB_VIEW(view), g_filename_to_uri(words[1], NULL, NULL));
    gtk_widget_show_all(window);
    gtk_widget_grab_focus(view);
    gtk_main();
    return 0;
}
