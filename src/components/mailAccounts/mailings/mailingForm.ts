import { uuidv4 } from '../../../shared/uuidv4';
import type { MailingSettings } from '../../../types/mailRules';
import { contactsError } from '../rules/ruleForm';
import { uniqueCopyName } from '../uniqueCopyName';
import type { FormErrors } from '../useShownErrors';

export const newMailing = (mailings: readonly MailingSettings[]): MailingSettings => ({
  id: uuidv4(),
  enable: true,
  name: uniqueCopyName('Новая рассылка', mailings),
  foldersPaths: [],
  subject: '[filename]',
  recipients: [],
  messageText: 'Вложение:\n[filename]',
  messageTextSignId: 'default',
  enableDeliveryReport: false,
  enableReadReport: false,
  sentFileActions: 'delete',
  folderPathForProcessed: '',
  errorFileActions: 'leave',
  folderPathForErrors: '',
  error: false,
});

/** Returns the mailing to store. If its name was changed to that of another mailing, it gets a number. */
export const mailingOf = (
  form: MailingSettings,
  begun: MailingSettings,
  mailings: readonly MailingSettings[],
): MailingSettings => ({
  ...form,
  name: form.name === begun.name ? form.name : uniqueCopyName(form.name, mailings),
  error: false,
});

/** Whether two paths mean the same folder. On Windows and macOS, upper and lower case are equal. */
export function isSameFolder(one: string, other: string, platform: string): boolean {
  const [a, b] = [one, other].map((path) => {
    const parts: string[] = [];
    for (const part of path.split(platform === 'win32' ? /[/\\]/ : '/')) {
      if (part === '..') parts.pop();
      else if (part && part !== '.') parts.push(part);
    }
    const plain = parts.join('/');
    return platform === 'linux' ? plain : plain.toLowerCase();
  });
  return a === b;
}

const MOVES = {
  folderPathForProcessed: 'sentFileActions',
  folderPathForErrors: 'errorFileActions',
} as const;
export type MoveFolder = keyof typeof MOVES;

/** Returns the fields for target folders that the form needs, because the user has chosen to move files there. */
export const moveFoldersOf = (form: MailingSettings): readonly MoveFolder[] =>
  (Object.keys(MOVES) as MoveFolder[]).filter((field) => form[MOVES[field]] === 'move');

const REQUIRED = 'Обязательное поле';

/** Returns the errors by field. Scanned folders are numbered: "foldersPaths.1". */
export function mailingErrors(
  form: MailingSettings,
  missing: ReadonlySet<string>,
  platform: string,
): FormErrors {
  const { name, foldersPaths, recipients } = form;
  const pathError = (path: string): string | undefined => {
    if (!path) return REQUIRED;
    return missing.has(path) ? 'Папка не найдена' : undefined;
  };
  const moves = moveFoldersOf(form);
  // Files that are moved into a scanned folder would be sent again and again.
  const isScanned = moves.some((field) =>
    foldersPaths.some(({ value }) => value && form[field] && isSameFolder(value, form[field], platform)),
  );
  const collision = isScanned
    ? 'Папка для перемещения файлов не может совпадать с папкой для сканирования'
    : undefined;
  const errors: Record<string, string | undefined> = {
    name: name.trim() ? undefined : REQUIRED,
    foldersPaths: foldersPaths.length === 0 ? 'Выберите хотя бы одну папку' : undefined,
    ...Object.fromEntries(
      foldersPaths.map(({ value }, place) => [`foldersPaths.${place}`, pathError(value)]),
    ),
    recipients: contactsError(recipients),
    ...Object.fromEntries(moves.map((field) => [field, pathError(form[field]) ?? collision])),
  };
  return Object.fromEntries(
    Object.entries(errors).filter((entry): entry is [string, string] => entry[1] !== undefined),
  );
}
