// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Activity, type FormEvent, type ReactNode, useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { theme } from '../theme/theme';
import { AppTooltip } from './text/AppTooltip';
import { ConfirmDialog } from './dialogs/ConfirmDialog';
import { EllipsisFileName } from './text/EllipsisFileName';
import { DialogButtonRow } from './dialogs/DialogButtonRow';
import { DialogFrame } from './dialogs/DialogFrame';
import { MoreActionsMenu } from './actions/MoreActionsMenu';
import { PageTabs } from './panels/PageTabs';
import { SideBarListItem } from './panels/SideBarListItem';
import { TabPanel } from './panels/TabPanel';
import { TickAll } from './actions/TickAll';

/**
 * Styles that read values from the theme need the provider. The result of `render` is passed on
 * for `unmount` and `container`.
 */
const show = (content: ReactNode) => render(<ThemeProvider theme={theme}>{content}</ThemeProvider>);
/**
 * Names in document order. A button without text, such as one with only an icon, gives an empty
 * string.
 */
const buttonNames = () => screen.getAllByRole('button').map((button) => button.textContent);

// Runs after a failed test too. If fake timers stayed on, a later test that waits for real time
// would hang.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

// The Russian noun follows the last two digits: 21 takes the singular, but 111 and 112 take
// "писем". After a fraction the total decides, in the genitive: "3/21 письма". A count of 0 is
// shown, an undefined one is not.
it.each([
  [undefined, 0, 'Входящие'],
  [0, 0, 'Входящие (0 писем)'],
  [21, 0, 'Входящие (21 письмо)'],
  [112, 0, 'Входящие (112 писем)'],
  [21, 3, 'Входящие (3/21 письма)'],
  [111, 3, 'Входящие (3/111 писем)'],
])('a folder with %s letters, %s of them unread, is called "%s"', (count, unread, name) => {
  show(<SideBarListItem title="Входящие" icon={null} clickAction={() => {}} {...{ count, unread }} />);
  // A string as `name` must match the whole name, so "Входящие" does not pass for "Входящие (0
  // писем)".
  expect(screen.getByRole('button', { name })).toBeTruthy();
});

it('a question closes with its answer, unless whoever asked closes it', () => {
  const [close, confirm, refuse] = [vi.fn(), vi.fn(), vi.fn()];
  const question = { showDialog: true, closeDialog: close, title: 'Удаление', successText: 'Удалить' };
  const { unmount } = show(<ConfirmDialog {...question} successAction={confirm} disableAutoClose />);
  expect(buttonNames()).toEqual(['', 'Удалить']);
  fireEvent.click(screen.getByText('Удалить'));
  expect([confirm, close].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
  // Otherwise the first dialog would still be there, and its buttons would be found together with
  // those of the second.
  unmount();

  show(<ConfirmDialog {...question} failureText="Отмена" failureAction={refuse} />);
  expect(buttonNames()).toEqual(['', 'Отмена', 'Удалить']);
  fireEvent.click(screen.getByText('Отмена'));
  // `close` was still at 0 after the first dialog, so its one call comes from the refusal.
  expect([refuse, close].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

it('a disabled button submits no form, and what is around it hears of no click', () => {
  // jsdom cannot submit forms and would report an error if the default action were not prevented.
  const [submit, click] = [vi.fn((event: FormEvent) => event.preventDefault()), vi.fn()];
  const form = (disabled: boolean) => (
    <ThemeProvider theme={theme}>
      <form id="form" onSubmit={submit} onClick={click}>
        <DialogButtonRow form="form" {...{ disabled }} />
      </form>
    </ThemeProvider>
  );
  // `rerender` replaces the whole tree, so the provider has to be part of `form`. The mocks stay
  // the same, and the later counts include the first click.
  const { rerender } = render(form(true));
  fireEvent.click(screen.getByRole('button'));
  expect([submit, click].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  rerender(form(false));
  fireEvent.click(screen.getByRole('button'));
  expect([submit, click].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

// Two closings are the click and Escape. With `closesByButtons`, only Escape is left.
it.each([
  [undefined, 2],
  [true, 1],
])(
  'a dialog closes on Escape, and on a click beside it unless something is typed there: %s',
  (isTypedIn, count) => {
    const close = vi.fn();
    show(<DialogFrame isOpen title="Новая группа" {...{ close }} closesByButtons={isTypedIn} />);
    const dialog = screen.getByRole('dialog');
    const beside = dialog.parentElement!;
    // The library takes a click as beside the dialog only if the mouse button also went down
    // there, and `fireEvent.click` sends no `mousedown`.
    fireEvent.mouseDown(beside);
    fireEvent.click(beside);
    // The dialog is still open here, because the mock leaves `isOpen` unchanged.
    fireEvent.keyDown(dialog, { key: 'Escape' });
    expect(close).toHaveBeenCalledTimes(count);
  },
);

it('a menu leads into menus of its entries by keys, closes after a choice, which counts once, and stays for switches', async () => {
  const [save, sign] = [vi.fn(), vi.fn()];
  const list = [
    { text: 'Открыть', action: save },
    { text: 'Подписать', isOn: false, action: sign },
    { text: 'Добавить в', entries: [{ text: 'Архив', action: save }] },
  ];
  show(<MoreActionsMenu list={list} />);
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  // The menu has to survive this click, because the next line looks for another of its entries.
  fireEvent.click(screen.getByRole('menuitemcheckbox', { name: 'Подписать' }));
  const outer = screen.getByRole('menuitem', { name: 'Добавить в' });
  fireEvent.keyDown(outer, { key: 'ArrowRight' });
  fireEvent.keyDown(screen.getByRole('menuitem', { name: 'Архив' }), { key: 'ArrowLeft' });
  // Closed menus leave the document only after their transition, so their absence has to be
  // awaited.
  await waitFor(() => expect(screen.queryByText('Архив')).toBeNull());
  fireEvent.click(outer);
  fireEvent.click(screen.getByText('Архив'));
  await waitFor(() => expect(screen.queryByRole('menu')).toBeNull());
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  const open = screen.getByText('Открыть');
  // `detail` is the number of the click in a series, so this is a double click, whose second click
  // must not run the action again.
  for (const detail of [1, 2]) fireEvent.click(open, { detail });
  // `save` serves two entries: one call comes from "Архив", the other from the double click on
  // "Открыть".
  expect([save, sign].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);
});

it('a menu whose entry has led to another page does not lie over its own one when that is back', async () => {
  const Pages = () => {
    // This state lives outside `Activity`, so the button that leads back keeps working while the
    // page is hidden.
    const [isLeft, setIsLeft] = useState(false);
    return (
      <>
        <Activity mode={isLeft ? 'hidden' : 'visible'}>
          <MoreActionsMenu list={[{ text: 'Создать', action: () => setIsLeft(true) }]} />
        </Activity>
        <button onClick={() => setIsLeft(false)}>Назад</button>
      </>
    );
  };
  show(<Pages />);
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  fireEvent.click(screen.getByRole('menuitem', { name: 'Создать' }));
  // Lets real time pass while the page is hidden, so that short timers and pending updates are
  // done before it returns.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  fireEvent.click(screen.getByText('Назад'));
  // Searches the whole document, because the library renders menus in a portal outside the
  // container.
  expect(document.querySelector('.MuiModal-root')).toBeNull();
});

it('a tooltip waits until the pointer rests, also when asked not to, and goes with a click', () => {
  vi.useFakeTimers();
  show(
    <AppTooltip title="Скопировать" enterDelay={0}>
      <button />
    </AppTooltip>,
  );
  const pass = (ms: number): void => act(() => void vi.advanceTimersByTime(ms));
  fireEvent.mouseOver(screen.getByRole('button'));
  // 390 ms are just short of the delay, and the next 10 ms complete the 400. The 0 passed above
  // falls back to `TOOLTIP_DELAY_MS`.
  pass(390);
  expect(screen.queryByRole('tooltip')).toBeNull();
  pass(10);
  expect(screen.queryByRole('tooltip')).toBeTruthy();
  fireEvent.pointerDown(screen.getByRole('button'));
  pass(1000);
  expect(screen.queryByRole('tooltip')).toBeNull();
  // No mouse event is sent, so `onClose` does not run. If the handler reset only `isUsed`, the
  // tooltip would open again.
  fireEvent.pointerLeave(screen.getByRole('button'));
  pass(1000);
  expect(screen.queryByRole('tooltip')).toBeNull();
});

// With 0 or 1 of 3 ticked, a click asks for all; with 3 of 3, for none.
it('the box over a list ticks what is missing, and lets go of a whole one', () => {
  const heard: boolean[] = [];
  for (const count of [0, 1, 3]) {
    show(<TickAll count={count} of={3} onChange={(isTicked) => heard.push(isTicked)} />);
    fireEvent.click(screen.getByRole('checkbox'));
    cleanup();
  }
  expect(heard).toEqual([true, true, false]);
});

// After the last space, a number counts only if at most 16 characters remain: "21.12.2026.pdf" has
// 14, but with ".sig.enc" it has 22, so three characters are kept instead. In the NFD case "й" is
// two code points but counts as one character.
it.each([
  ['договор от 21.12.2026.pdf.sig.enc', '026.pdf.sig.enc'],
  ['договор от 21.12.2026.pdf', '21.12.2026.pdf'],
  ['Договор аренды № 17.txt', '№ 17.txt'],
  ['Копия1.txt', 'ия1.txt'],
  ['Трамвай.txt'.normalize('NFD'), 'вай.txt'.normalize('NFD')],
  ['Смета v. 2', ''],
  ['.profile', '.profile'],
  ['архив.zip.001', 'хив.zip.001'],
])('the file name "%s" keeps "%s" where it is cut', (name, ending) => {
  const { container } = show(<EllipsisFileName name={name} />);
  expect(container.textContent).toBe(name);
  // The second `bdi` holds the ending and is rendered even if that is empty.
  expect(container.querySelectorAll('bdi')[1]!.textContent).toBe(ending);
});

it('each row of tabs has panels of its own', () => {
  const row = (name: string) => (
    <>
      <PageTabs row={name} titles={['Данные', `Сертификат ${name}`]} value={1} onChange={() => {}} />
      <TabPanel row={name} index={0} value={1} children="a" />
      <TabPanel row={name} index={1} value={1} children={name} />
    </>
  );
  show([row('Анны'), row('Ивана')]);
  expect(screen.getByRole('tabpanel', { name: 'Сертификат Ивана' }).textContent).toBe('Ивана');
  // Of the four panels, only the one whose `index` equals `value` is exposed in each row.
  expect(screen.getAllByRole('tabpanel')).toHaveLength(2);
});
