/** Printed to the terminal if the program finds no display. */
export const NO_DISPLAY_HINT =
  'Чтобы увидеть окно, запустите её ещё раз на рабочем столе или укажите экран в переменной DISPLAY.';
