/**
 * Holds the Russian title for questions about access to the program.
 */
export const ACCESS_TITLE = 'Доступ к приложению Кворвекс ГОСТ';
