// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createAppStore, type AppStore } from '../../store/createAppStore';
import { applySearch } from '../../store/searchActions';
import { notifySuccess } from '../../store/user/notifySuccess';
import { initialUserState } from '../../store/user/userState';
import { userActions } from '../../store/user/userSlice';
import { AppRoot } from './AppRoot';
import type { Area } from './area';
import { joinAreas } from './joinAreas';
import { keepFocus } from './keepFocus';
import { useTabKey } from './tabPlace';
import { watchClosedTabs } from './watchClosedTabs';

/**
 * One spy serves all tests through `onTabClosed`, so a test that counts calls has to clear it
 * first.
 */
const closed = vi.fn();
/** A small example area. */
const people: Area = {
  screens: [
    {
      path: '/people',
      title: 'Люди',
      // The input is uncontrolled: its text lives in the DOM alone and survives a change of tabs
      // only if the page stays mounted.
      Component: () => <input aria-label="Имя" />,
      isSection: true,
      search: {},
    },
    {
      path: '/person/:index',
      // The key is the part after the colon, so "/person/:7" gives "Человек 7". The key "fault"
      // stands for a title that cannot be computed.
      title: (_, key) => {
        if (key === 'fault') throw new Error('no title');
        return `Человек ${key}`;
      },
      Component: () => <p>Анкета {useTabKey()}</p>,
    },
  ],
  panels: [{ routes: ['person'], order: 1, Component: () => <button>Книга</button> }],
  noticeLinks: [
    {
      phrase: 'двойники',
      isQuestion: true,
      links: [
        { label: 'Объединить', run: () => userActions.createNewTab({ route: '/person/:1', label: 'Анна' }) },
      ],
    },
  ],
  onTabClosed: closed,
};

class ResizeObserverOfNothing {
  observe(): void {}
  disconnect(): void {}
}

const home = { route: '/people', label: 'Люди' };
let store: AppStore;
/**
 * `act` applies the renders and effects before the test goes on. `void` hides the result of the
 * dispatch, so that `act` stays synchronous.
 */
const open = (route: string) =>
  act(() => void store.dispatch(userActions.createNewTab({ route, label: route })));
const close = (index: number) => act(() => void store.dispatch(userActions.deleteTab(index)));
/**
 * Timers that fire here may change state, so the clock also moves inside `act`.
 */
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
/**
 * Undefined if the page has no main heading, which is how a failed title shows up.
 */
const title = () => screen.queryByRole('heading', { level: 1 })?.textContent;

// The order matters: the clock is faked before anything can start a timer, and `window.quorvex`
// exists before `AppRoot` reads `isFrameless` from it. Each test gets a new store with a single
// tab, "/people" at index 0.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('ResizeObserver', ResizeObserverOfNothing);
  Element.prototype.scrollIntoView = () => {};
  Object.assign(window, { quorvex: { isFrameless: false } });
  store = createAppStore([], { user: { ...initialUserState, homeTab: home, userTabs: [home] } });
  watchClosedTabs(store, [people]);
  render(<AppRoot store={store} areas={joinAreas([people])} />);
});
// Unmounts while the clock is still fake, so that the cleanup of effects meets the same timers
// that they started.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('draws each tab with its own title and panels, and keeps what was typed in another', () => {
  const field = () => screen.getByLabelText<HTMLInputElement>('Имя');
  fireEvent.change(field(), { target: { value: 'Анна' } });
  open('/person/:7');
  expect(title()).toBe('Человек 7');
  screen.getByText('Анкета 7');
  screen.getByRole('button', { name: 'Книга' });
  // This route is already open, so its tab comes to the front again with the old input instead of
  // an empty one.
  open('/people');
  expect(screen.queryByRole('button', { name: 'Книга' })).toBeNull();
  expect(field().value).toBe('Анна');
});

it('keeps tabs and other screens when the title of one fails', () => {
  // React logs errors that a boundary catches. The failure is expected here, so the output is
  // silenced.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  open('/person/:fault');
  expect(title()).toBeUndefined();
  screen.getByText('Анкета fault');
  fireEvent.click(screen.getByRole('tab', { name: 'Люди' }));
  expect(title()).toBe('Люди');
});

it('brings the tabs into reach of the keyboard on the start page, too', () => {
  // With -1, no tab is the current one, yet one of them must still have `tabIndex` 0, or the Tab
  // key could not reach the tab bar.
  act(() => void store.dispatch(userActions.setCurrentTab(-1)));
  const tab = screen.getByRole('tab', { name: 'Люди' });
  expect(tab.tabIndex).toBe(0);
  fireEvent.keyDown(tab, { key: 'Enter' });
  expect(title()).toBe('Люди');
});

it('drops what a closed tab held, unless it is open again by then', () => {
  const search = () => store.getState().user.searchString['/people'];
  store.dispatch(applySearch({ route: '/people', text: 'Анна' }));
  close(0);
  // The area hears of the closing at once, before the clock moves, while the search text is
  // dropped only after a delay. A route without a key is reported with index "0".
  expect(closed).toHaveBeenCalledWith({ route: 'people', index: '0' });
  wait(300);
  open('/people');
  // By now 600 ms have passed since the tab was closed, more than the 500 ms that suffice below to
  // drop the text. It is kept because the tab was open again after 300 ms.
  wait(300);
  expect(search()).toBe('Анна');
  close(0);
  wait(500);
  expect(search()).toBeUndefined();
});

it('cleans up after tabs that gave their place away when the last of them closes', () => {
  // Builds a chain: tab 2 takes over the place of tab 1, and tab 3 that of tab 2. The first entry
  // has no second element, so its `takesOver` is undefined.
  for (const [route, takesOver] of [['1'], ['2', '1'], ['3', '2']]) {
    const tab = { route: `/person/:${route}`, label: '', takesOver: takesOver && `/person/:${takesOver}` };
    act(() => void store.dispatch(userActions.createNewTab(tab)));
  }
  closed.mockClear();
  wait(1000);
  expect(closed).not.toHaveBeenCalled();
  act(() => void store.dispatch(userActions.closeTab('/person/:3')));
  // Closing tab 3 reports its own key first and then those of the tabs whose place it holds.
  // `flat` turns the argument list of each call into the plain arguments.
  expect(closed.mock.calls.flat().map(({ index }: { index: string }) => index)).toEqual(['3', '1', '2']);
});

it('says what has failed and why, puts a notice away after five seconds, but not a question', () => {
  const notice = () => screen.queryByRole('alert')?.textContent;
  const tell = (title: string, text?: string) =>
    act(
      () =>
        void store.dispatch(userActions.saveErrorMsg({ routeName: '/people', errorMsgs: [{ title, text }] })),
    );
  // The prefix "importPeople: " must not reach the user. The expected text has no space between
  // title and reason, because `textContent` joins neighbouring elements directly.
  tell('Не удалось', 'importPeople: Файл повреждён');
  wait(4000);
  expect(notice()).toContain('Не удалосьФайл повреждён');
  wait(1000);
  // The five seconds are over after the previous step; this extra time lets the notice disappear
  // from the page.
  wait(500);
  expect(notice()).toBeUndefined();
  // A failure is shown before a success.
  act(() => void store.dispatch(notifySuccess('/people', { title: 'Готово', operation: '' })));
  // Arrives after the success but is shown first. The success is not lost: it appears once the
  // failure has gone, and then has its own five seconds.
  act(() => void store.dispatch(userActions.saveGlobalErrors([{ title: 'Сломано' }])));
  expect(notice()).toContain('Сломано');
  wait(5500);
  expect(notice()).toContain('Готово');
  wait(5500);
  // Contains the phrase "двойники", which the example area marks as a question, so the notice is
  // still there after a minute. Its button runs the linked action, which opens "/person/:1".
  tell('Есть двойники.');
  wait(60_000);
  fireEvent.click(screen.getByRole('button', { name: 'Объединить' }));
  wait(1000);
  expect(notice()).toBeUndefined();
  expect(title()).toBe('Человек 1');
});

it('takes no click for a page that is back because the one over it has closed by itself', () => {
  keepFocus();
  const page = () => document.querySelector<HTMLElement>('main[data-route="/people"]')!;
  const takesClicks = () => page().style.pointerEvents !== 'none';
  // `fireEvent` returns false if a listener has called `preventDefault`, so false means that the
  // key press was refused.
  const takesEnter = (element: Element) => fireEvent.keyDown(element, { key: 'Enter' });
  open('/person/:7');
  close(1);
  // The tab was closed by the program and not by a click of the user, so the page beneath refuses
  // clicks and Enter at first. Enter outside that page still works.
  expect([takesClicks(), takesEnter(page()), takesEnter(document.body)]).toEqual([false, false, true]);
  // After 200 ms, the user has seen the page and can click.
  wait(200);
  expect([takesClicks(), takesEnter(page())]).toEqual([true, true]);
  const tab = () => screen.getAllByRole('tab');
  // Two ways in which the user leaves the tab on purpose: a click on the first tab, and a middle
  // click (button 1) that closes the second. Then the page takes clicks at once, without the 200
  // ms.
  for (const leave of [
    () => fireEvent.click(tab()[0]!),
    () => fireEvent(tab()[1]!, new MouseEvent('auxclick', { bubbles: true, button: 1 })),
  ]) {
    open('/person/:7');
    leave();
    expect([title(), takesClicks()]).toEqual(['Люди', true]);
  }
});
