/*
 * Dispatches real actions to a store and reads the resulting user state, so the slice, its tab
 * functions and the selectors are tested together. The store is rebuilt before each test with the
 * home tab open and shown. Helpers read the store at call time, which lets a test compare the
 * state before and after an action. The cases follow tabs as they open, close and replace one
 * another, then error marks, the cleanup after a closed tab, search history and passing notices.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { type AppStore, createAppStore } from '../createAppStore';
import { deleteTabData } from '../deleteTabData';
import { applySearch } from '../searchActions';
import { openWhenReady } from './openWhenReady';
import { selectCurrentRoute } from './selectors';
import { initialUserState } from './userState';
import { userActions } from './userSlice';

const tab = (route: string) => ({ route, label: route.slice(1) });
const HOME = tab('/documents');

let store: AppStore;
const user = () => store.getState().user;
const routes = () => user().userTabs.map(({ route }) => route);
/**
 * Opens the tabs in the order given, and the last one ends up shown. A name that is already open
 * is just brought to the front, and later tests use this to switch tabs.
 */
const openTabs = (...names: string[]) =>
  names.forEach((name) => store.dispatch(userActions.createNewTab(tab(name))));

// Fixes the home tab to "/documents", because the default one depends on the build. Index 0 is
// therefore the home tab, and tabs opened by a test start at 1.
beforeEach(() => {
  const start = { ...initialUserState, homeTab: HOME, userTabs: [HOME], currentTab: 0 };
  store = createAppStore([], { user: start });
});

describe('tabs', () => {
  const { deleteTab, deleteAllExceptThisTab, deleteTabsStartingFromIndex } = userActions;
  // Each row gives the index shown before, the action and the route shown after. The tabs are
  // "/documents" (0), "/a" (1) and "/b" (2). With 2 shown, `deleteTab(0)` lowers the current index
  // to 1, which is again "/b".
  it.each([
    ['closing the shown one shows its left neighbour', 1, deleteTab(1), '/documents'],
    ['closing the first one, shown, shows the next', 0, deleteTab(0), '/a'],
    ['closing one at the left keeps the shown one', 2, deleteTab(0), '/b'],
    ['closing one at the right keeps the shown one', 0, deleteTab(2), '/documents'],
    ['closing all others shows the one that is left', 0, deleteAllExceptThisTab(1), '/a'],
    ['closing all at the right shows the last one left', 2, deleteTabsStartingFromIndex(2), '/a'],
    ['closing what is not there changes nothing', 1, deleteTabsStartingFromIndex(3), '/a'],
    ['closing all shows the start page', 1, deleteTabsStartingFromIndex(0), '/aboutProgram'],
  ])('%s', (_, shown, action, route) => {
    openTabs('/a', '/b');
    store.dispatch(userActions.setCurrentTab(shown));
    store.dispatch(action);
    expect(selectCurrentRoute(store.getState())).toBe(route);
  });

  it('opens each route once', () => {
    openTabs('/a', '/b');
    // The route alone identifies a tab, so the new label is dropped and the existing tab comes to
    // the front unchanged.
    store.dispatch(userActions.createNewTab({ route: '/a', label: 'другое имя' }));
    expect(routes()).toEqual(['/documents', '/a', '/b']);
    expect(user().userTabs[user().currentTab]).toEqual(tab('/a'));
  });
});

it('leaves whoever has gone on elsewhere where he is when a slow tab is ready', () => {
  openTabs('/a', '/b');
  const shown = () => selectCurrentRoute(store.getState());
  // "/b" is shown while the tab requested from "/a" becomes ready, so "/b" stays in front and
  // receives one notice. In the second call the requesting tab is the shown one, and the new tab
  // opens in front.
  store.dispatch(openWhenReady(tab('/late'), '/a'));
  expect([shown(), user().errors['/b']?.length]).toEqual(['/b', 1]);
  store.dispatch(openWhenReady(tab('/soon'), '/b'));
  expect(shown()).toBe('/soon');
});

describe('a tab that takes over', () => {
  const { createNewTab, closeTab, setCurrentTab } = userActions;
  const run = () =>
    store.dispatch(createNewTab({ ...tab('/result/:1'), parentRoute: '/a', takesOver: '/sign/:1' }));
  const shown = () => selectCurrentRoute(store.getState());

  it('stands in the place of the other, and is shown only if that was', () => {
    openTabs('/sign/:1', '/b');
    run();
    expect([...routes(), shown()]).toEqual(['/documents', '/result/:1', '/b', '/b']);
    // "/result/:1" is still open from the first run. The second run removes it from index 1 and
    // puts it where "/sign/:1" now stands, at the end, so the route is not listed twice.
    openTabs('/sign/:1');
    run();
    expect([...routes(), shown()]).toEqual(['/documents', '/b', '/result/:1', '/result/:1']);
  });

  it('is told what fails late in the other, and is the parent of what that has opened', () => {
    openTabs('/sign/:1');
    store.dispatch(createNewTab({ ...tab('/letter'), parentRoute: '/sign/:1' }));
    openTabs('/b');
    // The order is now "/documents", "/result/:1", "/letter", "/b", so index 2 below is the
    // letter. Its parent route still names "/sign/:1", which `findTab` resolves through
    // `takenOver` of the result tab.
    run();
    store.dispatch(userActions.saveErrorMsg({ routeName: '/sign/:1', errorMsgs: [{ title: 'поздно' }] }));
    expect(user().errors['/result/:1']).toHaveLength(1);
    store.dispatch(setCurrentTab(2));
    store.dispatch(closeTab('/letter'));
    expect(shown()).toBe('/result/:1');
  });
});

it.each([
  ['shows the parent', '/a', '/child', '/a'],
  ['shows the left neighbour without a parent', undefined, '/child', '/b'],
  ['shows the left neighbour when the parent is closed', '/gone', '/child', '/b'],
  ['leaves the user where he is', '/a', '/b', '/b'],
])('closing a tab by its route %s', (_, parentRoute, shown, next) => {
  openTabs('/a', '/b');
  store.dispatch(userActions.createNewTab({ ...tab('/child'), parentRoute }));
  // Chooses the shown tab by opening it again. In the first row the parent "/a" wins over the left
  // neighbour "/b". In the last row "/child" closes in the background, so the shown tab does not
  // change.
  openTabs(shown);
  store.dispatch(userActions.closeTab('/child'));
  expect(selectCurrentRoute(store.getState())).toBe(next);
  expect(routes()).toEqual(['/documents', '/a', '/b']);
});

it('asks no more about a tab that has closed by itself', () => {
  const ask = (isQuitting: boolean) =>
    userActions.askBeforeClosing({ routes: isQuitting ? [] : ['/a'], questions: ['changes'], isQuitting });
  // A question about quitting has no routes, and `every` is true for an empty list. The check of
  // `isQuitting` is what keeps that question when a tab closes.
  for (const isQuitting of [true, false]) {
    store.dispatch(ask(isQuitting));
    store.dispatch(deleteTabData({ route: 'a', index: '0' }));
    expect(user().closing !== undefined).toBe(isQuitting);
  }
});

describe('an error', () => {
  const fail = (routeName: string, ...titles: string[]) =>
    store.dispatch(userActions.saveErrorMsg({ routeName, errorMsgs: titles.map((title) => ({ title })) }));
  const marked = () =>
    user()
      .userTabs.filter(({ hasNewError }) => hasNewError)
      .map(({ route }) => route);

  it('marks its tab until the tab is shown, never the shown one', () => {
    openTabs('/a', '/b');
    fail('/a', 'старая');
    fail('/a', 'новая', 'вторая');
    fail('/b', 'на виду');
    expect(marked()).toEqual(['/a']);
    // A later batch goes before an earlier one, but the notices within a batch keep their order.
    expect(user().errors['/a']?.map(({ title }) => title)).toEqual(['новая', 'вторая', 'старая']);
    // Closing "/b" shows its left neighbour "/a", and being shown removes the mark.
    store.dispatch(userActions.deleteTab(2));
    expect(marked()).toEqual([]);
  });

  it('of the closed home tab marks the home tab itself, one of any other closed tab nothing', () => {
    openTabs('/a');
    store.dispatch(userActions.deleteTab(0));
    fail('/gone', 'x');
    expect(user().homeTab.hasNewError).toBeFalsy();
    fail('/documents', 'x');
    expect(user().homeTab.hasNewError).toBe(true);
    store.dispatch(userActions.setCurrentTab(-1));
    expect(user().homeTab.hasNewError).toBe(false);
    fail('/documents', 'x');
    // Opening the home tab again must also clear the mark on `homeTab`, which is a separate object
    // from the entry in `userTabs`.
    openTabs('/documents');
    expect(user().homeTab.hasNewError).toBe(false);
  });

  it.each(['/editContact/:1', '/contacts'])(
    'of the closed tab %s is told among those of the program',
    (route) => {
      openTabs(route);
      fail(route, 'на виду');
      store.dispatch(userActions.closeTab(route));
      fail(route, 'не отправлено');
      expect(user().globalErrors.map(({ title }) => title)).toEqual(['не отправлено']);
    },
  );
});

describe('a closed tab', () => {
  it.each([
    ['/journal/:1', 'journal', '1'],
    ['/documents', 'documents', '0'],
    ['/reverseProcessResult/:2', 'reverseProcessResult', '2'],
  ])('%s loses its search and its order, others keep theirs', (fullRoute, route, index) => {
    // "/journal/:10" begins with "/journal/:1", so this fails if the cleanup compares prefixes
    // instead of whole keys. "/documents" has no key in its route, and is closed with index "0".
    for (const name of [fullRoute, '/journal/:10']) {
      store.dispatch(applySearch({ route: name, text: 'договор' }));
      store.dispatch(userActions.changeSortParams({ index: name, data: { sortBy: 'name' } }));
    }
    store.dispatch(deleteTabData({ route, index }));
    expect(Object.keys(user().searchString)).toEqual(['/journal/:10']);
    expect(Object.keys(user().sortParams)).toEqual(['/journal/:10']);
  });
});

it('remembers the last ten searches of a tab, each once', () => {
  const search = (searchString: string) =>
    store.dispatch(userActions.addToSearchHistory({ searchString, fullRoute: '/mail' }));
  // Eleven searches are made, so "0", the oldest, drops out. The blank one is not stored, and
  // repeating "1" leaves it in its place at the start.
  for (let number = 0; number <= 10; number++) search(`${number}`);
  search(' ');
  search('1');
  expect(user().searchHistory['/mail']).toEqual(['1', '2', '3', '4', '5', '6', '7', '8', '9', '10']);
});

it('withdraws the notice of a wait, and shows no older notice in its place', () => {
  const { saveGlobalErrors, changePassingNotice, setPopUpIsViewed } = userActions;
  store.dispatch(saveGlobalErrors([{ title: 'Старое' }]));
  store.dispatch(setPopUpIsViewed({ routeName: 'global', value: true }));
  const titles = () => store.getState().user.globalErrors.map(({ title }) => title);
  for (const title of ['Ждём', 'Принято']) {
    store.dispatch(changePassingNotice({ key: 'a', notice: { title } }));
    expect(titles()).toEqual([title, 'Старое']);
  }
  // Without a `notice`, the one stored under this key is withdrawn. The pop-up must then count as
  // viewed, or else "Старое", which the user has already closed, would pop up again.
  store.dispatch(changePassingNotice({ key: 'a' }));
  expect([titles(), store.getState().user.popUpIsViewed.global]).toEqual([['Старое'], true]);
});
