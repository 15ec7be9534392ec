// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import { documentsActions, documentsSlice } from '../../../store/documents/documentsSlice';
import { imageAreaOf } from '../../../store/documents/stamp/imageAreaOf';
import { TabPlace } from '../../shell/tabPlace';
import { AppTheme } from '../../theme/AppTheme';
import { drawStamp } from '../../printing/drawStamp';
import { MarkedAreaSettingsPanel } from './MarkedAreaSettingsPanel';

vi.mock('../../printing/drawStamp', () => ({ drawStamp: vi.fn() }));
vi.mock('../../printing/readLogo', () => ({ readLogo: () => Promise.resolve('data:,') }));
/**
 * vi.mock is moved above the other statements, so the mock it hands out has to be created with
 * vi.hoisted to exist by then.
 */
const requestMain = vi.hoisted(() => vi.fn<() => Promise<unknown>>());
vi.mock('../../../store/requests/requestMain', () => ({ requestMain }));

const R = '/processFileTab/:3';
let store: AppStore;
const stamp = () => imageAreaOf(store.getState().documents, R)!;
/**
 * Distance from the left edge as stored, in points of 1/72 inch, while the fields show
 * millimetres.
 */
const left = () => stamp().pdfMarkedArea?.dimensionsDocument?.horizontalPadding;
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });
const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }));
/**
 * The list of a MUI Select opens on mouse down and not on click. The last list on the screen is
 * the one used.
 */
const choose = (name: string) => {
  fireEvent.mouseDown(screen.getAllByRole('combobox').at(-1)!);
  fireEvent.click(within(screen.getByRole('listbox')).getByText(name));
};

beforeEach(() => {
  // Set before rendering, so that the timers started by the panel are under the control of the
  // test.
  vi.useFakeTimers();
  const picture = {
    stampSize: { width: 300, height: 100 },
    scaleImage: 0.5,
    stampImage: 'data:,',
    pdfToImg: '',
  };
  // Resetting drops the calls of the previous test, which the test that counts drawings depends
  // on.
  vi.mocked(drawStamp).mockReset().mockResolvedValue({ picture, errorMsgs: [] });
  store = createAppStore([documentsSlice]);
  store.dispatch(documentsActions.initPdfStampAreas({ fullRoute: R }));
  store.dispatch(documentsActions.changeSignCertificate({ index: R, cert: { hash: 'a', serial: '01D9' } }));
  const params = { showPdfMarkedAreaSettings: true };
  store.dispatch(documentsActions.changeOpenSettingsPanel({ fullRoute: R, params }));
  render(
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={R}>
          <MarkedAreaSettingsPanel />
        </TabPlace>
      </AppTheme>
    </Provider>,
  );
});
afterEach(() => {
  // Unmounts while the fake timers are still in place, so that timers cleared on unmount are the
  // same ones that were started.
  cleanup();
  vi.useRealTimers();
});

it('takes over what fits on the page and says what does not', () => {
  type('Отступ слева', '12,5');
  // A comma is accepted as the decimal sign: 12.5 mm / 25.4 * 72 = 35.43 points.
  expect(left()).toBe(35.43);
  type('Отступ слева', 'abc');
  // Letters are not taken into the field at all, so it keeps the former text, with a point in
  // place of the comma.
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Отступ слева' }).value).toBe('12.5');
  type('Отступ слева', '500');
  screen.getByText('Значение должно быть в диапазоне от 1 до 124.55 мм.');
  type('Ширина', '');
  screen.getByText('Неверное значение');
  expect(left()).toBe(35.43);
  // The invalid distance is ignored. The last valid one is used, measured from the new edge.
  press('Справа сверху');
  // The stamp is 84.35 mm wide, which is 239.10 points. With 35.43 points to its right and 320.47
  // to its left, this makes 595.
  expect(left()).toBe(320.47);
});

it('tells the distance from the right edge anew when the width changes', () => {
  const fromRight = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Отступ справа' }).value;
  press('Справа сверху');
  type('Отступ справа', '30');
  // The width grows by 10 mm from 84.35 while the left edge stays, so 30 mm on the right shrink to
  // 20.
  type('Ширина', '94.35');
  expect(fromRight()).toBe('20.00');
});

it('leaves the stamp where it was put while a logo was being chosen', async () => {
  let choosePath!: (path: string) => void;
  // Leaves the choice of the file open, so that the stamp can be moved in the meantime.
  requestMain.mockReturnValue(new Promise((resolve) => (choosePath = resolve)));
  press('Внешний вид', 'tab');
  press('Загрузить');
  press('Основное', 'tab');
  type('Отступ слева', '12,5');
  press('Внешний вид', 'tab');
  choosePath('/logo.png');
  // Advancing by nothing still lets pending promises finish, so the chosen path reaches the store.
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(stamp().mockupSettings?.logotype).toBe('/logo.png');
  // The late answer must be added to the stamp as it is now. A copy taken when the button was
  // pressed would undo the move.
  expect(left()).toBe(35.43);
});

it('steps on while a button is held', () => {
  const plus = screen.getByRole('button', { name: 'Ширина: увеличить' });
  fireEvent.pointerDown(plus);
  // Advances in small portions, each in its own act(), so that React renders in between and the
  // next step starts from the new width.
  for (let times = 0; times < 5; times++) act(() => void vi.advanceTimersByTime(200));
  fireEvent.pointerUp(plus);
  act(() => void vi.advanceTimersByTime(1000));
  // Holding the button has added 3 mm to 84.35. The second after its release adds nothing.
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Ширина' }).value).toBe('87.35');
});

it('begins the choice of pages with the first one, and stores no pages for the others', () => {
  choose('Некоторые');
  expect(stamp()).toMatchObject({ pagesSelection: 'some', pageNumbers: [1] });
  type('Номера страниц', '1-3, 8');
  // Ranges are written out, so "1-3, 8" is stored as four numbers.
  expect(stamp().pageNumbers).toEqual([1, 2, 3, 8]);
  type('Номера страниц', '');
  screen.getByText('Укажите номера страниц');
  choose('Последняя');
  expect(stamp()).toMatchObject({ pagesSelection: 'last', pageNumbers: [] });
});

it('draws the stamp once for several quick changes, and keeps only the newest drawing', async () => {
  // Lets the drawing that follows opening finish, so that the changes below are counted apart from
  // it.
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(drawStamp).toHaveBeenCalledOnce();
  // No time passes between the three widths, so they lead to a single further drawing.
  for (const width of ['50', '51', '52']) type('Ширина', width);
  await act(() => vi.advanceTimersByTimeAsync(500));
  expect(drawStamp).toHaveBeenCalledTimes(2);
  expect(stamp().pdfMarkedArea).toMatchObject({ scaleImage: 0.5, stampSize: { width: 300 } });
});

it('keeps one line on the stamp, swaps lines, and cuts what is typed into them', () => {
  press('Внешний вид', 'tab');
  press('Редактировать');
  choose('Произвольно');
  press('Сертификат', 'switch');
  press('Владелец', 'switch');
  // With two lines switched off, the switch of the remaining one is locked, so the stamp cannot
  // end up without a line.
  expect(screen.getByRole<HTMLInputElement>('switch', { name: 'Действителен' }).disabled).toBe(true);

  const rows = screen.getAllByRole('listitem');
  // Dropping the first row on the fourth exchanges the two. The rows between them stay where they
  // are.
  fireEvent.dragStart(rows[0]!);
  fireEvent.drop(rows[3]!);
  const titles = () =>
    stamp()
      .requisitesSettings?.central?.map(({ title }) => title)
      .slice(0, 4);
  expect(titles()).toEqual(['Должность', 'Владелец', 'Действителен', 'Сертификат']);

  fireEvent.click(screen.getAllByRole('button', { name: 'Редактировать' })[0]!);
  fireEvent.click(screen.getByLabelText('Взять из сертификата'));
  // Runs of spaces shrink to one, which leaves 17 characters for the two words. With 45 of the 70
  // marks, 62 characters remain.
  type('Должность', `Главный   бухгалтер${'!'.repeat(70)}`);
  expect(stamp().requisitesSettings?.central?.[0]).toMatchObject({
    isUsedEditedValue: true,
    editedValue: `Главный бухгалтер${'!'.repeat(45)}`,
  });
});
