/* Simulates a network drive whose server does not respond: while "$SILENT_FOLDER.silent" exists, system calls for files in
   $SILENT_FOLDER hang. Loaded with LD_PRELOAD. */
#define _GNU_SOURCE
#include <dirent.h>
#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/syscall.h>
#include <sys/types.h>
#include <time.h>
#include <unistd.h>

static const char *folder;
static char mark[PATH_MAX];
static char is_inside[65536];

__attribute__((constructor)) static void begin(int argc, char **argv) {
  /* The browser is protected against such libraries. So all programs except Node.js restart themselves without this one. */
  if (!strstr(program_invocation_short_name, "node")) {
    unsetenv("LD_PRELOAD");
    execv("/proc/self/exe", argv);
  }
  folder = getenv("SILENT_FOLDER");
  if (folder) snprintf(mark, sizeof mark, "%s.silent", folder);
}

static void hang(void) {
  struct timespec pause = {0, 20000000};
  while (faccessat(AT_FDCWD, mark, F_OK, 0) == 0) nanosleep(&pause, 0);
}

static int wait_for(const char *path) {
  if (!folder || !path || strncmp(path, folder, strlen(folder)) || !strchr("/", path[strlen(folder)])) return 0;
  hang();
  return 1;
}

static void wait_for_file(int fd) {
  if (fd >= 0 && fd < (int)sizeof is_inside && is_inside[fd]) hang();
}

#define NEXT(name) \
  static __typeof__(&name) next; \
  if (!next) next = (__typeof__(&name))dlsym(RTLD_NEXT, #name)

#define OF_PATH(result, name, declared, given) \
  result name declared { NEXT(name); wait_for(path); return next given; }

#define OF_FILE(result, name, declared, given) \
  result name declared { NEXT(name); wait_for_file(fd); return next given; }

int open64(const char *path, int flags, ...) {
  NEXT(open64);
  va_list rest;
  va_start(rest, flags);
  int mode = va_arg(rest, int);
  va_end(rest);
  int inside = wait_for(path);
  int fd = next(path, flags, mode);
  if (fd >= 0 && fd < (int)sizeof is_inside) is_inside[fd] = inside;
  return fd;
}

/* The descriptor may be reused for a socket. */
static void forget(int fd) {
  if (fd >= 0 && fd < (int)sizeof is_inside) is_inside[fd] = 0;
}

int close(int fd) {
  NEXT(close);
  forget(fd);
  return next(fd);
}

/* Node.js reads file properties, and closes some files, through `syscall`. */
long syscall(long number, ...) {
  NEXT(syscall);
  long a[6];
  va_list rest;
  va_start(rest, number);
  for (int i = 0; i < 6; i++) a[i] = va_arg(rest, long);
  va_end(rest);
  if (number == SYS_close) forget((int)a[0]);
  if (number == SYS_statx) {
    wait_for((const char *)a[1]);
    wait_for_file((int)a[0]);
  }
  return next(number, a[0], a[1], a[2], a[3], a[4], a[5]);
}

OF_PATH(int, access, (const char *path, int mode), (path, mode))
OF_PATH(DIR *, opendir, (const char *path), (path))
OF_PATH(int, mkdir, (const char *path, mode_t mode), (path, mode))
OF_PATH(int, rmdir, (const char *path), (path))
OF_PATH(int, unlink, (const char *path), (path))
int rename(const char *path, const char *to) {
  NEXT(rename);
  wait_for(path);
  wait_for(to);
  return next(path, to);
}
OF_PATH(char *, realpath, (const char *path, char *into), (path, into))
OF_PATH(int, scandir64,
        (const char *path, struct dirent64 ***list, int (*pick)(const struct dirent64 *),
         int (*compare)(const struct dirent64 **, const struct dirent64 **)),
        (path, list, pick, compare))
OF_FILE(ssize_t, read, (int fd, void *into, size_t count), (fd, into, count))
OF_FILE(ssize_t, pread64, (int fd, void *into, size_t count, off64_t at), (fd, into, count, at))
OF_FILE(ssize_t, write, (int fd, const void *from, size_t count), (fd, from, count))
OF_FILE(ssize_t, pwrite64, (int fd, const void *from, size_t count, off64_t at), (fd, from, count, at))
