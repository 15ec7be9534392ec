/** For the terminal of a program that has no screen. */
export const WAY_TO_SEE =
  'Чтобы увидеть окно, запустите её ещё раз на рабочем столе или укажите экран в переменной DISPLAY.';
