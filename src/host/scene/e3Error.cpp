#include "host/scene/e3Error.h"

#include <cstdarg>
#include <cstdio>
#include <cwchar>

#include <dlfcn.h>

#include "host/scene/HostText.h"

namespace {

// The few calls of GTK+ 2 that show a message.  The library brings some fifty others along, so it
// is opened with the first report and not with the plug-in.  It stays open: its types are
// registered for the life of the process.
struct DialogLibrary {
  int (*gtk_init_check)(int*, char***) = nullptr;
  void* (*gtk_message_dialog_new)(void* parent, int flags, int type, int buttons,
                                  const char* format, ...) = nullptr;
  void (*gtk_window_set_title)(void* window, const char* title) = nullptr;
  int (*gtk_dialog_run)(void* dialog) = nullptr;
  void (*gtk_widget_destroy)(void* widget) = nullptr;
  void (*gdk_flush)() = nullptr;
  bool complete = false;

  DialogLibrary() {
    void* library = dlopen("libgtk-x11-2.0.so.0", RTLD_LAZY);
    if (library == nullptr) return;
    complete = Find(library, "gtk_init_check", gtk_init_check) &&
               Find(library, "gtk_message_dialog_new", gtk_message_dialog_new) &&
               Find(library, "gtk_window_set_title", gtk_window_set_title) &&
               Find(library, "gtk_dialog_run", gtk_dialog_run) &&
               Find(library, "gtk_widget_destroy", gtk_widget_destroy) &&
               Find(library, "gdk_flush", gdk_flush);
  }

 private:
  template <typename Function>
  static bool Find(void* library, const char* name, Function& function) {
    function = reinterpret_cast<Function>(dlsym(library, name));
    return function != nullptr;
  }
};

}  // namespace

// False when there is no display to show the text on.
static bool stShowDialog(const char* text) {
  enum { kModal = 1, kErrorMessage = 3, kOkButton = 1 };   // as GTK+ numbers them
  static const DialogLibrary gtk;
  // Where gtk_init would end the process, this one only answers that there is no display.
  if (!gtk.complete || !gtk.gtk_init_check(nullptr, nullptr)) return false;

  void* dialog =
      gtk.gtk_message_dialog_new(nullptr, kModal, kErrorMessage, kOkButton, "%s", text);
  gtk.gtk_window_set_title(dialog, "Internal error");
  gtk.gtk_dialog_run(dialog);
  gtk.gtk_widget_destroy(dialog);
  gtk.gdk_flush();   // or the closed window stays in sight while the import goes on
  return true;
}

int _e3Error(const char* text) {
  static bool isOpen = false;
  if (isOpen) return 0;   // the dialog's own loop may run into the same fault again and again

  char shown[256];
  strcpynA(shown, text, sizeof shown);
  isOpen = true;
  if (!stShowDialog(shown)) std::fprintf(stderr, "%s\n", shown);
  isOpen = false;
  return 0;
}

int _e3Error(const wchar_t* text) {
  char narrow[256];
  WtoAex(text, narrow, sizeof narrow);
  return _e3Error(narrow);
}

void e3Error(const char* format, ...) {
  char text[512];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  _e3Error(text);
}

void e3Error(const wchar_t* format, ...) {
  wchar_t text[512 + 1] = {};   // ends with a 0, wherever it is cut
  va_list arguments;
  va_start(arguments, format);
  std::vswprintf(text, 512, format, arguments);
  va_end(arguments);
  _e3Error(text);
}

void e3ASSERT(const char* file, int line, const char* comment) {
  e3Error("Assertion failed in file %s [%d]\n%s", file, line,
          comment == nullptr ? "no comment" : comment);
}
