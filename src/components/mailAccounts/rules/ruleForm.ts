import { checkEmail } from '../../../shared/mail/addresses';
import { assertNever } from '../../../shared/assertNever';
import { replaceComma, trimZerosFirst } from '../../../shared/text/format';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailProcessingRule, NamedAddress, RuleAction, RuleCondition } from '../../../types/mailRules';
import { uniqueCopyName } from '../uniqueCopyName';
import type { FormErrors } from '../useShownErrors';

type Severity = NonNullable<RuleCondition['matchSeverity']>;

/** Tells conditions apart while they are edited. */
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

/** What the user says beside the type; all that handles conditions goes by it. */
export const VALUE_OF: Readonly<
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
 * How a type can be compared, the usual way first. Earlier versions offered one day for dates as well: a rule that has it must not
 * mean all days before as soon as it is saved again.
 */
export function severitiesOf(
  type: RuleCondition['type'],
  chosen?: Severity,
): Readonly<Partial<Record<Severity, string>>> {
  const value = VALUE_OF[type];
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

/** The condition with nothing but what its type uses; what is not offered gives way to the usual. */
function fitting({ type, matchSeverity = 'contain', value, contacts, status }: RuleCondition): RuleCondition {
  const offered = severitiesOf(type, matchSeverity);
  const usual = Object.keys(offered)[0] as Severity | undefined;
  return {
    type,
    ...(usual && { matchSeverity: matchSeverity in offered ? matchSeverity : usual }),
    value,
    contacts,
    ...(VALUE_OF[type] === 'status' && { status: status ?? 'signed' }),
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
  const isOffered = matchSeverity in severitiesOf(type);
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

/** What the editor begins with; without a rule a new one. */
export function formOf(rule: MailProcessingRule | undefined, rules: readonly MailProcessingRule[]): RuleForm {
  return {
    name: rule?.name ?? uniqueCopyName('Новое правило', rules),
    isAtLeastOne: rule?.isAtLeastOne ?? false,
    conditions: rule?.conditions.map((condition) => ({
      key: uuidv4(),
      // A later version may have stored a type that is unknown here.
      ...fitting(condition.type in TYPES ? condition : { ...condition, type: 'default' }),
    })) ?? [newCondition()],
    // Stored letters are asked for anew each time.
    action: { ...NO_ACTION, ...rule?.action, applyToExisting: false },
  };
}

/** The rule as it is stored: whoever saves one wants it to run. */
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

/** Nothing when all is well; an empty text when the addresses show it themselves. */
export function contactsError(contacts: readonly NamedAddress[]): string | undefined {
  if (contacts.length === 0) return EMPTY;
  return contacts.every(({ email }) => checkEmail(email)) ? undefined : '';
}

export function conditionError({ type, value, contacts }: RuleCondition): string | undefined {
  const used = VALUE_OF[type];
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
  /** The folder that letters are moved to is there. */
  readonly hasTarget: boolean;
  /** Paths that lead nowhere. */
  readonly missing: ReadonlySet<string>;
}

/** By field; a condition by its key. */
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
