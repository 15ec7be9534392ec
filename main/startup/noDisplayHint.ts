/** Printed to the terminal if the program finds no display. */
export const WAY_TO_SEE =
  'Чтобы увидеть окно, запустите её ещё раз на рабочем столе или укажите экран в переменной DISPLAY.';
