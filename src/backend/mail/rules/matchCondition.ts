import dayjs from 'dayjs';
import { getEmail } from '../../../shared/mail/addresses';
import { assertNever } from '../../../shared/assertNever';
import type { RuleCondition } from '../../../types/mailRules';
import type { StoredPreview } from '../../../types/messagePreview';

/** The properties of a letter that rule conditions can check. */
export interface MatchedLetter extends Pick<
  StoredPreview,
  'from' | 'to' | 'subject' | 'plainText' | 'date' | 'isSigned' | 'isEncrypted' | 'containAttachments'
> {
  /** Length of the source in bytes; 0 if it is missing or not needed. */
  readonly size: number;
  readonly attachmentNames: readonly string[];
}

const BYTES_IN_MB = 1 << 20;

/** Returns false for "default" (no condition chosen yet), and for "allIncoming", which callers check with `isForAll`. */
export function matchCondition(condition: RuleCondition, letter: MatchedLetter): boolean {
  const { type, value = '', matchSeverity: operator = 'contain' } = condition;
  const { attachmentNames: names } = letter;
  switch (type) {
    case 'sender':
      return matchAddresses(condition, letter.from ?? '');
    case 'reciever':
      return matchAddresses(condition, letter.to ?? '');
    case 'subject':
      return matchText(letter.subject ?? '', operator, value);
    case 'content':
      return matchText(letter.plainText?.trim() ?? '', operator, value, capitalsOf(letter));
    case 'attachment':
      return (
        names.length > 0 &&
        decide(
          operator,
          names.some((name) => withoutYo(name).includes(withoutYo(value))),
          names.some((name) => withoutYo(name) === withoutYo(value)),
        )
      );
    case 'date':
      return compare(dayOf(letter.date), operator, dayOf(value));
    case 'size':
      return compare(letter.size / BYTES_IN_MB, operator, Number(value));
    case 'status':
      return matchStatus(condition, letter);
    case 'default':
    case 'allIncoming':
      return false;
    default:
      return assertNever(type, false);
  }
}

type Operator = NonNullable<RuleCondition['matchSeverity']>;

function decide(operator: Operator, contains: boolean, isEqual: boolean): boolean {
  switch (operator) {
    case 'contain':
      return contains;
    case 'not contain':
      return !contains;
    case '==':
      return isEqual;
    case '!=':
      return !isEqual;
    case '>':
    case '<':
      return false;
    default:
      return assertNever(operator, false);
  }
}

/** Most people write "е" for "ё", as in "счет", so both count as the same letter. */
const withoutYo = (text: string): string => text.replaceAll('ё', 'е').replaceAll('Ё', 'Е');

const inCapitals = (text: string): string => withoutYo(text).toUpperCase();

const matchText = (
  text: string,
  operator: Operator,
  value: string,
  capitalText = inCapitals(text),
): boolean => decide(operator, capitalText.includes(inCapitals(value)), withoutYo(text) === withoutYo(value));

const capitals = new WeakMap<MatchedLetter, string>();

/** Caches the upper-case text of a letter: each rule needs it, and converting it takes much longer than searching it. */
function capitalsOf(letter: MatchedLetter): string {
  const text = capitals.get(letter) ?? inCapitals(letter.plainText?.trim() ?? '');
  capitals.set(letter, text);
  return text;
}

const bareAddress = (entry?: string): string => getEmail(entry).toLowerCase();

function matchAddresses(condition: RuleCondition, text: string): boolean {
  const { type, matchSeverity: operator = 'contain', contacts = [] } = condition;
  const wanted = contacts.map(({ email }) => bareAddress(email));
  const addresses = text.split(', ').map(bareAddress);
  // Without contacts to compare with, neither "==" nor "!=" matches.
  if (wanted.length === 0 && (operator === '==' || operator === '!=')) return false;
  return decide(
    operator,
    addresses.some((address) => wanted.includes(address)),
    type === 'sender' ? bareAddress(text) === wanted[0] : wanted.every((email) => addresses.includes(email)),
  );
}

/** Returns the start of the day in the local time zone, because the user chooses and reads dates in it. */
const dayOf = (moment: string | null): number => dayjs(moment).startOf('day').valueOf();

/** Returns false if the letter (0 or NaN) or the condition (NaN) has no value. */
function compare(left: number, operator: Operator, right: number): boolean {
  if (!left || Number.isNaN(right)) return false;
  if (operator === '>') return left > right;
  if (operator === '<') return left < right;
  return operator === '==' ? left === right : operator === '!=' && left !== right;
}

function matchStatus({ status }: RuleCondition, letter: MatchedLetter): boolean {
  switch (status) {
    case 'signed':
      return Boolean(letter.isSigned);
    case 'encrypted':
      return Boolean(letter.isEncrypted);
    case 'containsAttachment':
      return (letter.containAttachments ?? 0) > 0;
    case undefined:
      return false;
    default:
      return assertNever(status, false);
  }
}
