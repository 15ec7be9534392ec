/*
 * Turns the stored mail filter into the chips that describe it. The selector compares each field
 * that has a label with an empty filter, builds the text for those that differ, and attaches the
 * action that deletes the condition. The two dates share one chip. The status names are exported
 * because the filter form builds its menus from the same maps.
 */
import { createSelector } from '@reduxjs/toolkit';
import { shortDate } from '../../../shared/text/dates';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { emptyMailFilter } from '../../../store/mail/messagesState';
import type { RootState } from '../../../store/state';
import type { MailFilter } from '../../../types/letterLists';
import type { SearchChip } from '../../shell/area';

/** Returns "дата: от 21.12.2026 до 30.12.2026". Missing dates become 1970 and today. */
function dateRangeLabel({ fromDate, toDate }: Pick<MailFilter, 'fromDate' | 'toDate'>): string {
  return `дата: от ${shortDate(fromDate ?? 0)} до ${shortDate(toDate ?? Date.now())}`;
}

/**
 * The keys are the values stored in the filter, so changing one also affects filters that hold the
 * old value; the texts can be changed freely.
 */
export const READ_STATUS = { ' ': 'Любое', '>': 'Прочитано', '=': 'Не прочитано' } as const;
export const LETTER_STATUS = {
  ' ': 'Любое',
  simple: 'Простое письмо',
  isSigned: 'С электронной подписью',
  isEncrypted: 'Зашифрованное',
} as const;

type Labels = Partial<
  Record<keyof MailFilter, (filter: MailFilter, folderName?: string) => string | undefined>
>;

/** Labels of the chips, in the order in which they are shown. `containWords` has no chip, because the search box shows it. */
const LABELS: Labels = {
  From: ({ From }) => `от: ${From}`,
  To: ({ To }) => `кому: ${To}`,
  Subject: ({ Subject }) => `тема: ${Subject}`,
  fromDate: dateRangeLabel,
  // The name is undefined if the folder is not in the loaded list, and then no chip appears
  // although the condition is set.
  folder: (_, folderName) => folderName,
  localMessage: () => 'Сохранённые письма',
  readStatus: ({ readStatus }) => READ_STATUS[readStatus as keyof typeof READ_STATUS],
  mesageStatus: ({ mesageStatus }) => LETTER_STATUS[mesageStatus as keyof typeof LETTER_STATUS],
  withAttachment: () => 'С вложением',
};

/** Returns a chip for each condition of the filter except `containWords`. Removing the chip removes the condition. */
export const selectFilterChips = createSelector(
  [
    ({ messages }: RootState) => messages.filter,
    ({ messages, mailAccounts }: RootState) => messages.folders[mailAccounts.choosedMailAccountId],
  ],
  (filter, folders): readonly SearchChip[] => {
    const empty = emptyMailFilter();
    const folderName = folders?.find(({ id }) => id === filter.folder)?.decodedName ?? undefined;
    // The date chip belongs to `fromDate`, so a filter with only an end date must count as set
    // here, or it would have no chip.
    const isSet = (key: keyof MailFilter): boolean =>
      filter[key] !== empty[key] || (key === 'fromDate' && filter.toDate !== undefined);
    return (Object.keys(LABELS) as (keyof MailFilter)[]).flatMap((key) => {
      const label = isSet(key) && LABELS[key]?.(filter, folderName);
      // Removing the date chip has to clear both ends; if `toDate` stayed, the chip would come
      // back with 1970 as its start.
      const keys: readonly (keyof MailFilter)[] = key === 'fromDate' ? ['fromDate', 'toDate'] : [key];
      // An unset condition gives false and an unknown value gives undefined; `flatMap` drops both
      // through the empty array.
      return label ? [{ key, label, remove: messagesActions.deleteFilterParam(keys) }] : [];
    });
  },
);
