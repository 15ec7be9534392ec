/*
 * Describes mail rules in short Russian phrases for display. Conditions and actions each become a
 * list of lines, which `shortened` cuts to the same maximum. How a condition is worded depends on
 * the value kind of its type, taken from `VALUE_KINDS`, so the text agrees with the fields in the
 * editor. `findFolder` resolves a folder id to names, both for the text here and for the editor.
 */
import { extractEmailsToDisplay } from '../../../shared/mail/addresses';
import { assertNever } from '../../../shared/assertNever';
import { shortDate } from '../../../shared/text/dates';
import { getDeclination } from '../../../shared/text/format';
import { getObjectEntries } from '../../../shared/objects';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { MailProcessingRule, RuleAction, RuleActionName, RuleCondition } from '../../../types/mailRules';
import { VALUE_KINDS } from './ruleForm';

const MOST_LINES = 3;

/**
 * A status has no name here, because its phrase in `STATUSES` is complete. The empty text is
 * filtered out before the parts are joined.
 */
const TYPES: Readonly<Record<RuleCondition['type'], string>> = {
  sender: '"От кого"',
  reciever: '"Кому"',
  date: '"Дата"',
  subject: '"Тема"',
  content: 'содержание письма',
  attachment: 'название вложения',
  size: 'размер письма',
  status: '',
  allIncoming: '"Ко всем входящим письмам"',
  default: '"Не найден тип"',
};

const SEVERITIES = {
  contain: 'содержит',
  'not contain': 'не содержит',
  '==': 'совпадает с',
  '!=': 'не совпадает с',
  '>': 'больше',
  '<': 'меньше',
};

const STATUSES = {
  signed: 'письмо подписано',
  encrypted: 'письмо зашифровано',
  containsAttachment: 'письмо содержит вложение',
};

/**
 * Returns the comparison in words. Properties that the type does not use are ignored, because they may be left from an earlier
 * type.
 */
function comparison({ type, matchSeverity = 'contain', status, value, contacts }: RuleCondition): string[] {
  const used = VALUE_KINDS[type];
  switch (used) {
    case 'nothing':
      // Applying to all incoming letters needs no comparison, while an unset type still shows
      // whatever comparison and value are stored.
      return type === 'default' ? [SEVERITIES[matchSeverity], value] : [];
    case 'status':
      return [STATUSES[status ?? 'signed']];
    case 'day': {
      // Dates read "after" and "before" instead of "greater" and "less". Other comparisons fall
      // back to the common words, so "==" still gives "совпадает с".
      const severity = { '>': 'после', '<': 'до' }[matchSeverity as string] ?? SEVERITIES[matchSeverity];
      return [severity, shortDate(value)];
    }
    case 'people':
      return [SEVERITIES[matchSeverity], extractEmailsToDisplay(contacts)];
    case 'text':
    case 'size':
      return [SEVERITIES[matchSeverity], value];
    default:
      return assertNever(used, []);
  }
}

/** Returns the first lines and the number of the others: "еще 2 условия". */
function shortened(lines: readonly string[], words: readonly [string, string, string]): readonly string[] {
  // Five lines give 2 here, so three lines and a closing one with the number 2 are returned. Three
  // lines give 0 and come back unchanged.
  const left = lines.length - MOST_LINES;
  return left <= 0 ? lines : [...lines.slice(0, MOST_LINES), `еще ${left} ${getDeclination(left, words)}`];
}

export const conditionsInWords = ({
  conditions,
  isAtLeastOne = false,
}: MailProcessingRule): readonly string[] =>
  shortened(
    conditions.map((condition, index) => {
      const joint = index === 0 ? 'Если' : isAtLeastOne ? 'или' : 'и';
      return [joint, TYPES[condition.type], ...comparison(condition)].filter(Boolean).join(' ');
    }),
    ['условие', 'условия', 'условий'],
  );

interface NamedFolder {
  readonly id: number;
  readonly decodedName?: string | null;
}

/** The folders to which rules can move letters. */
export interface FolderPlaces {
  /** By id of the account. */
  readonly folders: Readonly<Record<string, readonly NamedFolder[]>>;
  readonly accounts: readonly MailAccountRecord[];
}

/**
 * Returns the first folder with this id in any account, or undefined if there is none. The account
 * name can be undefined even if the folder is found, so callers need a fallback for it.
 */
export function findFolder({ folders, accounts }: FolderPlaces, folderId: number | undefined) {
  for (const [accountId, list] of Object.entries(folders)) {
    const folder = list.find(({ id }) => id === folderId);
    if (!folder) continue;
    // Keys of an object are strings, so the id has to be converted before the strict comparison.
    const account = accounts.find(({ id }) => id === Number(accountId));
    return { name: folder.decodedName ?? '', account: account?.mailAccountConnectionParams.name };
  }
  return undefined;
}

function moveInWords({ moveToFolderId }: RuleAction, places: FolderPlaces): string {
  const folder = findFolder(places, moveToFolderId);
  if (!folder) return '- Поместить в папку "Папка не найдена"';
  const account = folder.account ?? 'Имя аккаунта не найдено';
  return `- Поместить в папку "${folder.name}" для аккаунта "${account}"`;
}

export function actionsInWords({ action }: MailProcessingRule, places: FolderPlaces): readonly string[] {
  // All lines are built before the inactive ones are dropped, so each has to cope with absent
  // details. `applyToExisting` has no line and is not mentioned.
  const lines: Readonly<Record<RuleActionName, string>> = {
    moveTo: moveInWords(action, places),
    autoReply: `- Автоматический ответ "${action.autoReplyMessage ?? ''}"`,
    autoForward: `- Переслать письмо "${extractEmailsToDisplay(action.autoForwardRecipients)}"`,
    saveAttachments: `- Сохранить вложения из письма в "${action.saveAttachmentsPath ?? ''}"`,
    markAsRead: '- Пометить как прочитанное',
    finishProcessing: '- Прекратить выполнение дальнейших правил',
  };
  return shortened(
    getObjectEntries(lines).flatMap(([name, line]) => (action[name] ? [line] : [])),
    ['действие', 'действия', 'действий'],
  );
}
