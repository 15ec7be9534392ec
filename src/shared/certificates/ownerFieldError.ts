import type { RequestNameField } from '../../types/certificates';

const WRONG_COUNT = 'Проверьте количество цифр';
const WRONG_DIGIT = 'Не правильно введены данные';

const digits = (value: string): number[] => Array.from(value, Number);

const weightedSum = (value: string, weights: readonly number[]): number => {
  const figures = digits(value);
  return weights.reduce((sum, weight, index) => sum + weight * figures[index]!, 0);
};

/** Whether the last digit equals the number before it, modulo `divisor` and then modulo 10. */
const hasRemainder = (value: string, divisor: number): boolean =>
  (Number(value.slice(0, -1)) % divisor) % 10 === Number(value.at(-1));

function isSnils(value: string): boolean {
  const sum = weightedSum(value, [9, 8, 7, 6, 5, 4, 3, 2, 1]);
  return (sum % 101) % 100 === Number(value.slice(-2));
}

const INN_WEIGHTS = [3, 7, 2, 4, 10, 3, 5, 9, 4, 6, 8];

/** Whether the check digit at `place` matches the digits before it. */
const isInnDigit = (value: string, place: number): boolean =>
  (weightedSum(value, INN_WEIGHTS.slice(-place)) % 11) % 10 === Number(value[place]);

function isInn(value: string): boolean {
  // The INN of an organisation has ten digits. It may be padded to twelve with "00" at the beginning.
  const inn = value.replace(/^00(?=\d{10}$)/, '');
  return inn.length === 10 ? isInnDigit(inn, 9) : isInnDigit(inn, 10) && isInnDigit(inn, 11);
}

/** Fields that contain a number with check digits, by OID: allowed lengths, and the function that verifies the digits. */
const NUMBERS: Readonly<
  Record<string, readonly [lengths: readonly number[], isRight: (v: string) => boolean]>
> = {
  '1.2.643.100.1': [[13], (value) => hasRemainder(value, 11)],
  '1.2.643.100.5': [[15], (value) => hasRemainder(value, 13)],
  '1.2.643.100.3': [[11], isSnils],
  '1.2.643.3.131.1.1': [[10, 12], isInn],
};

/** Not in `NUMBERS`, because its check digits are not verified. */
const INN_OF_ORGANISATION = '1.2.643.100.4';

/** Whether the field contains a number, which people may write in groups, such as "112-233-445 95". */
export const isNumberField = (oid: string): boolean =>
  Object.hasOwn(NUMBERS, oid) || oid === INN_OF_ORGANISATION;

const EMAIL = '1.2.840.113549.1.9.1';

/** Returns what is wrong with a field of the owner's name in a certificate request, or undefined if it is valid. */
export function ownerFieldError(
  { Oid, Length, ProhibitEmpty }: Pick<RequestNameField, 'Oid' | 'Length' | 'ProhibitEmpty'>,
  value: string,
): string | undefined {
  if (!value.trim() || value === 'null') return ProhibitEmpty ? 'Заполните поле' : undefined;
  const number = Object.hasOwn(NUMBERS, Oid) ? NUMBERS[Oid] : undefined;
  if (number) {
    const [lengths, isRight] = number;
    if (/\D/.test(value)) return 'Доступны только цифры';
    if (!lengths.includes(value.length)) return WRONG_COUNT;
    return isRight(value) ? undefined : WRONG_DIGIT;
  }
  if (Oid === EMAIL && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(value)) return 'Неверный формат';
  // The input field stops at this length, but values from a file may be longer.
  return Length && value.length > Length ? `Не больше ${Length} знаков` : undefined;
}
