// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { contactsSlice } from '../../../store/contacts/contactsSlice';
import { createAppStore } from '../../../store/createAppStore';
import type { MailMessage } from '../../../types/mailMessage';
import { AppTheme } from '../../theme/AppTheme';
import { protectionIconOf } from './ProtectionIcon';
import { ReportStatusPopover } from './ReportStatusPopover';

// Receipts are in GMT but shown in local time, so the zone is fixed to keep the expected times
// equal on each machine.
beforeAll(() => void (process.env.TZ = 'UTC'));
afterAll(() => void delete process.env.TZ);

/**
 * Three ways to write an address: a name with a comma and a capital in the email, a bare email,
 * and one in angle brackets.
 */
const [anna, boris, vera] = ['"Белова, Анна" <Anna@b.ru>', 'boris@b.ru', '<vera@b.ru>'];
/**
 * Builds the stored form that entriesOf takes apart: address, colon and date, joined by "; ".
 */
const reports = (...names: string[]) =>
  names.map((name) => `<${name}@b.ru>:Mon, 05 Jan 2026 10:00:00 GMT`).join('; ');
const time = '05.01.26, 10:00';

/**
 * Each string in `sections` is the visible text of one section in document order: heading, count
 * or time, people, button. An omitted `isComplete` means false.
 */
interface Told {
  readonly letter: Partial<MailMessage>;
  readonly title: string;
  readonly isComplete?: boolean;
  readonly sections: readonly string[];
}

/**
 * Splitting anna's entry at its comma imitates how such names arrive. `To` then has four strings,
 * but they are joined again and give three addresses, hence "3/3": two are shown and one is left
 * for the button.
 */
const cases: Record<string, Told> = {
  'nobody has answered': {
    letter: { To: [...anna!.split(', '), boris!, vera!], enableDeliveryReport: true },
    title: 'Письмо с уведомлением о доставке',
    sections: ['Не доставлено 3/3 anna@b.ru boris@b.ru Ещё 1'],
  },
  'the only recipient has it': {
    letter: { To: [boris!], enableDeliveryReport: true, recipientsOfDeliveryReport: reports('boris') },
    title: 'Письмо с уведомлением о доставке',
    isComplete: true,
    sections: [`Доставлено ${time}`],
  },
  'one of two has read it': {
    letter: {
      To: [boris!, vera!],
      enableDeliveryReport: true,
      enableReadReport: true,
      recipientsOfDeliveryReport: reports('boris', 'vera'),
      recipientsOfReadReport: reports('vera'),
    },
    title: 'Письмо с уведомлением о доставке и прочтении',
    sections: ['Не прочитано 1/2 boris@b.ru', `Прочитано 1/2 vera@b.ru ${time}`],
  },
  'a copy has gone to somebody who is silent': {
    letter: { To: [boris!], Cc: [vera!], enableReadReport: true, recipientsOfReadReport: reports('boris') },
    title: 'Письмо с уведомлением о прочтении',
    sections: [`Прочитано 1/2 boris@b.ru ${time}`],
  },
};

/**
 * The outer div plays the row of a list, whose click handler must stay silent while the popover is
 * used. Finding the button by its name also checks the title.
 */
function open({ letter, title }: Told) {
  const clickedRow = vi.fn();
  render(
    <Provider store={createAppStore([contactsSlice])}>
      <AppTheme>
        <div onClick={clickedRow}>
          <ReportStatusPopover letter={letter as MailMessage} />
        </div>
      </AppTheme>
    </Provider>,
  );
  const sign = screen.getByRole('button', { name: title });
  fireEvent.click(sign);
  return { sign, clickedRow };
}

// The heading contains its count or time, which the selector matches separately. Taking only the
// first child of each part keeps "1/2" from appearing twice.
it.each(Object.entries(cases))('tells when %s', (_, told) => {
  const { sign } = open(told);
  expect(sign.classList.contains('complete')).toBe(told.isComplete ?? false);
  const texts = screen.getAllByRole('heading', { level: 3 }).map(({ parentElement }) => {
    const parts = parentElement!.querySelectorAll('h3, .person, time, .count, button');
    return [...parts].map((part) => part.firstChild!.textContent).join(' ');
  });
  expect(texts).toEqual(told.sections);
});

// The button is the one way to the third person, and the click on it happens inside the popover,
// so this covers bubbling from there as well.
it('names all when asked, and leaves the row below alone', () => {
  const { clickedRow } = open(cases['nobody has answered']!);
  fireEvent.click(screen.getByText('Ещё 1'));
  expect(screen.getAllByRole('listitem')).toHaveLength(3);
  expect(clickedRow).not.toHaveBeenCalled();
});

// The third case has a true `verifyStatus` as well, so the failed check has to outweigh it. The
// provider flag is false throughout, which leaves the verdict as the source of "noProvider".
it.each([
  ['protected', { verifyStatus: true }],
  ['broken', { verifyStatus: false }],
  ['noProvider', { verifyStatus: true, checkFailure: 'Процесс завершился' }],
  ['plain', { isBeingChecked: true }],
])('gives the padlock of an encrypted letter the colour "%s" for a signature with %j', (color, signature) => {
  const certificate = { status: true, subjectName: 'CN=Анна\r\nE=anna@b.ru' };
  // Decrypted and signed together lead to the branch where the signature sets the colour of the
  // lock.
  const envelope = { isDecrypted: true, decryptStatus: true, isSigned: true, From: 'anna@b.ru' };
  expect(protectionIconOf({ ...envelope, certificate, ...signature } as MailMessage, false).color).toBe(
    color,
  );
});
