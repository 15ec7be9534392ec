import { checkEmail } from '../../../shared/mail/addresses';
import { assertNever } from '../../../shared/assertNever';
import { replaceComma, trimZerosFirst } from '../../../shared/text/format';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailProcessingRule, NamedAddress, RuleAction, RuleCondition } from '../../../types/mailRules';
import { uniqueCopyName } from '../uniqueCopyName';
import type { FormErrors } from '../useShownErrors';

type Severity = NonNullable<RuleCondition['matchSeverity']>;

/** Condition in the editor. `key` identifies it, because stored conditions have no id. */
export interface FormCondition extends RuleCondition {
  readonly key: string;
}

export interface RuleForm {
  readonly name: string;
  readonly isAtLeastOne: boolean;
  readonly conditions: readonly FormCondition[];
  readonly action: Required<RuleAction>;
}

export const TYPES: Readonly<Record<RuleCondition['type'], string>> = {
  default: 'Не выбрано',
  sender: 'От кого',
  reciever: 'Кому',
  subject: 'Тема письма',
  content: 'Содержание письма',
  date: 'Дата получения',
  attachment: 'Название вложения',
  status: 'Статус',
  size: 'Размер',
  allIncoming: 'Ко всем входящим письмам',
};

/** The kind of value that the user enters for a condition of each type. */
export const VALUE_KINDS: Readonly<
  Record<RuleCondition['type'], 'people' | 'text' | 'size' | 'day' | 'status' | 'nothing'>
> = {
  default: 'nothing',
  sender: 'people',
  reciever: 'people',
  subject: 'text',
  content: 'text',
  date: 'day',
  attachment: 'text',
  status: 'status',
  size: 'size',
  allIncoming: 'nothing',
};

export const STATUSES: Readonly<Record<NonNullable<RuleCondition['status']>, string>> = {
  signed: 'Подписанные',
  encrypted: 'Зашифрованные',
  containsAttachment: 'Содержит вложение',
};

const OF_TEXTS = {
  contain: 'Содержит',
  'not contain': 'Не Содержит',
  '==': 'Совпадает с',
  '!=': 'Не совпадает с',
};

/**
 * Returns the comparisons for a type, the default one first. Dates have "==" only if it is selected already. Earlier versions
 * offered it, and without it, saving such a rule would change its meaning to "before this day".
 */
export function comparisonsFor(
  type: RuleCondition['type'],
  chosen?: Severity,
): Readonly<Partial<Record<Severity, string>>> {
  const value = VALUE_KINDS[type];
  switch (value) {
    case 'day':
      return { '<': 'До', '>': 'После', ...(chosen === '==' && { '==': OF_TEXTS['=='] }) };
    case 'size':
      return { '>': 'Больше (МБ)', '<': 'Меньше (МБ)' };
    case 'status':
    case 'nothing':
      return {};
    case 'people':
    case 'text':
      return OF_TEXTS;
    default:
      return assertNever(value, {});
  }
}

/**
 * Removes `matchSeverity` and `status` if the type of the condition does not use them. A comparison that the type does not have
 * is replaced by the default one.
 */
function fitting({ type, matchSeverity = 'contain', value, contacts, status }: RuleCondition): RuleCondition {
  const offered = comparisonsFor(type, matchSeverity);
  const usual = Object.keys(offered)[0] as Severity | undefined;
  return {
    type,
    ...(usual && { matchSeverity: matchSeverity in offered ? matchSeverity : usual }),
    value,
    contacts,
    ...(VALUE_KINDS[type] === 'status' && { status: status ?? 'signed' }),
  };
}

export const newCondition = (): FormCondition => ({
  key: uuidv4(),
  type: 'default',
  value: '',
  contacts: [],
});

export function withType(condition: FormCondition, type: RuleCondition['type']): FormCondition {
  const { key, matchSeverity = 'contain' } = condition;
  const isOffered = matchSeverity in comparisonsFor(type);
  return {
    key,
    ...fitting({ ...condition, type, value: '', matchSeverity: isOffered ? matchSeverity : undefined }),
  };
}

/** "0,5" becomes "0.5", and "012" becomes "12". */
export const asSize = (typed: string): string => trimZerosFirst(replaceComma(typed));

const NO_ACTION: Required<RuleAction> = {
  moveTo: false,
  moveToFolderId: 0,
  autoReply: false,
  autoReplyMessage: '',
  autoReplySignId: 'default',
  saveAttachments: false,
  saveAttachmentsPath: '',
  markAsRead: false,
  autoForward: false,
  autoForwardRecipients: [],
  finishProcessing: false,
  applyToExisting: false,
};

/** Returns the initial values of the editor. Without a rule, they are those of a new one. */
export function formOf(rule: MailProcessingRule | undefined, rules: readonly MailProcessingRule[]): RuleForm {
  return {
    name: rule?.name ?? uniqueCopyName('Новое правило', rules),
    isAtLeastOne: rule?.isAtLeastOne ?? false,
    conditions: rule?.conditions.map((condition) => ({
      key: uuidv4(),
      // A later version may have stored a type that is unknown here.
      ...fitting(condition.type in TYPES ? condition : { ...condition, type: 'default' }),
    })) ?? [newCondition()],
    // The user has to choose each time whether a rule is applied to stored letters.
    action: { ...NO_ACTION, ...rule?.action, applyToExisting: false },
  };
}

/** Returns the rule to store. It is switched on, because the user has just saved it. */
export function ruleOf(
  form: RuleForm,
  rule: MailProcessingRule | undefined,
  rules: readonly MailProcessingRule[],
): MailProcessingRule {
  const { autoReplyMessage, autoReplySignId, autoForwardRecipients, ...action } = form.action;
  return {
    id: rule?.id ?? uuidv4(),
    enable: true,
    name: form.name === rule?.name ? form.name : uniqueCopyName(form.name, rules),
    ...(form.isAtLeastOne && form.conditions.length > 1 && { isAtLeastOne: true }),
    conditions: form.conditions.map(fitting),
    action: {
      ...action,
      ...(action.autoReply && { autoReplyMessage, autoReplySignId }),
      ...(action.autoForward && { autoForwardRecipients }),
    },
  };
}

const EMPTY = 'Заполните поле';
const UNKNOWN = 'Укажите условие';

/** Returns an empty text for invalid addresses, because these are already marked. Undefined means that there is no error. */
export function contactsError(contacts: readonly NamedAddress[]): string | undefined {
  if (contacts.length === 0) return EMPTY;
  return contacts.every(({ email }) => checkEmail(email)) ? undefined : '';
}

export function conditionError({ type, value, contacts }: RuleCondition): string | undefined {
  const used = VALUE_KINDS[type];
  switch (used) {
    case 'people':
      return contactsError(contacts);
    case 'size':
      if (!value) return EMPTY;
      return /^\d+([.,]\d+)?$/.test(value) ? undefined : 'Неверный формат';
    case 'status':
      return undefined;
    case 'nothing':
      return type === 'default' ? UNKNOWN : undefined;
    case 'text':
    case 'day':
      return value.trim() ? undefined : EMPTY;
    default:
      return assertNever(used, UNKNOWN);
  }
}

interface KnownFolders {
  /** Whether the folder to which letters are moved exists. */
  readonly hasTarget: boolean;
  /** Paths of folders that do not exist. */
  readonly missing: ReadonlySet<string>;
}

/** Returns the errors by field, and those of conditions by their `key`. */
export function ruleErrors(
  { name, conditions, action }: RuleForm,
  { hasTarget, missing }: KnownFolders,
): FormErrors {
  const { saveAttachmentsPath: path } = action;
  const errors: Record<string, string | false | undefined> = {
    name: !name.trim() && 'Введите название',
    ...Object.fromEntries(conditions.map((condition) => [condition.key, conditionError(condition)])),
    moveTo: action.moveTo && !hasTarget && 'Выберите папку',
    autoReply: action.autoReply && !action.autoReplyMessage.trim() && 'Введите текст',
    autoForward: action.autoForward && contactsError(action.autoForwardRecipients),
    saveAttachments:
      action.saveAttachments && ((!path && 'Выберите папку') || (missing.has(path) && 'Папка не найдена')),
    action: !Object.values({ ...action, applyToExisting: false }).includes(true) && 'Выберите действие',
  };
  return Object.fromEntries(
    Object.entries(errors).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}
