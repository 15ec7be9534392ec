// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createAppStore } from '../../../store/createAppStore';
import { theme } from '../../theme/theme';
import { columnsInRoom } from './column';
import { DataTable, type DataTableProps } from './DataTable';
import { Heading } from './rows';

/**
 * Hides the global `File` type of the DOM in this module. Only the tree test fills `inner`.
 */
interface File {
  readonly id: string;
  readonly inner?: readonly File[];
}

/**
 * Row height in pixels that the scroll tests expect when they pass no `rowHeight`.
 */
const ROW = 53;
const columns = [{ id: 'name', title: 'Название', share: 1, cell: ({ id }: File) => id }];
/**
 * `files(3, 1)` has the ids 1, 2 and 3, and a negative `first` puts rows above row 0. Each call
 * makes new objects, so rows of two renders have only their ids in common.
 */
const files = (count: number, first = 0): File[] =>
  Array.from({ length: count }, (_, index) => ({ id: `${first + index}` }));

const store = createAppStore([]);

/** Stores the selection and the ticks, as a screen does. */
function List({ rows, ...props }: Partial<DataTableProps<File>> & Pick<DataTableProps<File>, 'rows'>) {
  const [selectedId, select] = useState<string>();
  const [ticked, tick] = useState<readonly string[]>([]);
  // `props` are spread last, so a test can override the stored selection. The `output` still shows
  // what is stored here, even if the table gets something else.
  return (
    <Provider store={store}>
      <ThemeProvider theme={theme}>
        <DataTable
          name="files"
          label="Файлы"
          empty="Пусто"
          idOf={({ id }) => id}
          {...{ columns, rows, selectedId, ticked }}
          onSelect={({ id }) => select(id)}
          onTick={tick}
          {...props}
        />
        <output>{[selectedId, ...ticked].join(' ')}</output>
      </ThemeProvider>
    </Provider>
  );
}

const table = () => screen.getByLabelText('Файлы');
/**
 * The table is rendered again after each key, so the next key meets the new selection.
 */
const press = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(table(), { key });
};
/** Ids of the selected row and of the ticked rows. */
const chosen = () => screen.getByRole('status').textContent;

beforeEach(() => {
  // jsdom has no `ResizeObserver` and does no layout, so heights would be 0. With the spy, each
  // element reports 570 px, which is 40 px and ten rows.
  vi.stubGlobal('ResizeObserver', class { observe() {} disconnect() {} }); // prettier-ignore
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(40 + 10 * ROW);
});
afterEach(() => {
  // Without this, the table of the previous test could still be in the document, and
  // `getByLabelText` fails on two matches.
  cleanup();
  vi.restoreAllMocks();
});

it('walks through a tree by keys, and ticks a row together with what shows inside it', () => {
  const nodes = [{ id: 'zip', inner: [{ id: 'sig', inner: [{ id: 'pdf' }] }, { id: 'xml' }] }, { id: 'txt' }];
  const level: Record<string, number> = { sig: 1, xml: 1, pdf: 2 };
  // Lists the tree depth first and enters open nodes only: with `zip` open and `sig` closed, it
  // gives zip, sig, xml, txt.
  const shown = (list: readonly File[], open: readonly string[]): File[] =>
    list.flatMap((one) => [one, ...(open.includes(one.id) ? shown(one.inner ?? [], open) : [])]);
  function Tree() {
    const [open, setOpen] = useState<readonly string[]>([]);
    const tree = {
      levelOf: ({ id }: File) => level[id] ?? 0,
      // Gives undefined for a row with nothing inside, but false for a closed one.
      isOpen: ({ id, inner }: File) => inner && open.includes(id),
      onToggle: ({ id }: File, isOpen: boolean) =>
        setOpen(isOpen ? [...open, id] : open.filter((one) => one !== id)),
    };
    return <List rows={shown(nodes, open)} tree={tree} />;
  }
  render(<Tree />);
  // The first key selects `zip`. Then the right arrow opens `zip`, goes to `sig`, opens it and
  // goes to `pdf`.
  press('ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowRight');
  expect(chosen()).toBe('pdf');
  // The null belongs to the row of column titles. `levelOf` counts from 0, `aria-level` from 1.
  expect(screen.getAllByRole('row').map((row) => row.ariaLevel)).toEqual([null, '1', '2', '3', '2', '1']);
  // Goes from `pdf` to `sig`, closes it and goes to `zip`. The space then ticks `zip`, `sig` and
  // `xml`, but not `pdf`, which is hidden by now.
  press('ArrowLeft', 'ArrowLeft', 'ArrowLeft', ' ');
  expect(chosen()).toBe('zip zip sig xml');
  press('ArrowLeft');
  expect(chosen()).toBe('zip zip');
});

it('opens the row that the first half of a double click has hit, wherever it stands by the second', () => {
  const onOpen = vi.fn();
  // Index 0 is the row of column titles. The row is looked up anew for each event, so the second
  // click hits whatever has moved to the top.
  const row = () => screen.getAllByRole('row')[1]!;
  const { rerender } = render(<List rows={files(3, 1)} onOpen={onOpen} />);
  const doubleClick = (between: readonly File[]) => {
    fireEvent.click(row(), { detail: 1 });
    rerender(<List rows={between} onOpen={onOpen} />);
    fireEvent.click(row(), { detail: 2 });
    fireEvent.doubleClick(row());
  };
  doubleClick(files(4));
  // Row 0 came in between the clicks and took the second one, yet row 1 is opened, because the
  // first click hit it.
  expect([chosen(), onOpen.mock.calls]).toEqual(['1', [[{ id: '1' }]]]);
  onOpen.mockClear();
  doubleClick(files(3, 1));
  // This time the first click hit row 0, which was gone by the second. Row 1 now stands in its
  // place and must not open instead.
  expect([chosen(), onOpen.mock.calls]).toEqual(['0', []]);
});

it('takes the ticks from rows that go, also when they come back', () => {
  const { rerender } = render(<List rows={files(4)} />);
  press('Home', ' ', 'ArrowDown', ' ');
  expect(chosen()).toBe('1 0 1');
  rerender(<List rows={files(3, 1)} />);
  rerender(<List rows={files(4)} />);
  // Row 0 was missing for one render, which is enough to lose its tick. The first 1 is the
  // selection, the second the tick that stayed.
  expect(chosen()).toBe('1 1');
});

it('passes over headings, which can hide their rows', () => {
  const toggle = vi.fn();
  const heading = (text: string) => new Heading({ text, isOpen: true, onToggle: toggle });
  render(<List rows={[heading('Готово'), ...files(2), heading('Ошибки'), ...files(1, 2)]} />);
  press('Home', 'ArrowUp');
  expect(chosen()).toBe('0');
  // `End` selects row 2, and the arrow then skips the heading between rows 2 and 1.
  press('End', 'ArrowUp');
  expect(chosen()).toBe('1');
  fireEvent.click(screen.getByRole('button', { name: 'Ошибки' }));
  expect([chosen(), toggle.mock.calls.length]).toEqual(['1', 1]);
});

/** 90 rows, of which only those from this index on are loaded. */
const loaded = (from: number) => ({
  length: 90,
  // Id and index agree: `loaded(60)` has the rows 60 to 89 and gives undefined below. With
  // `loaded(90)`, no row is there.
  at: (index: number) => (index < from ? undefined : files(1, index)[0]),
});

it('selects a row that the keys have led to as soon as it is loaded', () => {
  const { rerender } = render(<List rows={loaded(90)} />);
  // The keys lead to index 88, but there is no row yet whose id could be selected.
  press('End', 'ArrowUp');
  expect(chosen()).toBe('');
  rerender(<List rows={loaded(60)} />);
  expect(chosen()).toBe('88');
  press('ArrowUp');
  expect(chosen()).toBe('87');
});

it('leaves a range of ticks to the owner where rows of it are missing', () => {
  const onTickRange = vi.fn();
  const rows = {
    length: 90,
    at: (index: number) => (index > 4 && index < 80 ? undefined : files(1, index)[0]),
  };
  render(<List {...{ rows, onTickRange }} />);
  const click = (name: string, shiftKey = false) =>
    fireEvent.click(screen.getByText(name).closest('[role=row]')!.querySelector('.tick')!, { shiftKey });
  click('1');
  click('3', true);
  expect(chosen()).toBe(' 1 2 3');
  // The range starts at the last ticked row, 3, and runs to 89. Rows 5 to 79 are missing, so the
  // table cannot name their ids and passes on both ends instead.
  fireEvent.keyDown(table(), { key: 'End', shiftKey: true });
  expect(onTickRange.mock.calls).toEqual([[{ index: 3, id: '3' }, { index: 89, id: '89' }, true]]);
});

it('goes on by keys from where a row was that has gone with its details still shown', () => {
  const onOpen = vi.fn();
  const { rerender } = render(<List rows={files(9)} />);
  press('End', 'ArrowUp', 'ArrowUp');
  expect(chosen()).toBe('6');
  rerender(<List rows={files(9).toSpliced(6, 1)} onOpen={onOpen} />);
  // Row 6 is still the stored selection but no longer in the list, so there is nothing to tick or
  // to open.
  press(' ', 'Enter');
  expect([chosen(), onOpen.mock.calls]).toEqual(['6', []]);
  press('ArrowDown');
  expect(chosen()).toBe('7');
});

it('goes on from there also when many have come in above it, and rows far away are not loaded', () => {
  const { rerender } = render(<List rows={files(90)} />);
  press('End', ...Array.from({ length: 9 }, () => 'ArrowUp'));
  expect(chosen()).toBe('80');
  const after = (come: number, left: readonly File[]) => (
    <List
      rows={{
        length: come + left.length,
        // The first 40 of the old rows are not loaded either, so their ids cannot tell how far the
        // list has moved.
        at: (index) => (index < come + 40 ? undefined : left[index - come]),
      }}
    />
  );
  rerender(after(60, files(90)));
  rerender(after(60, files(90).toSpliced(80, 1)));
  // Row 80 stood at index 140 when it went, and row 81 took that place. Three more rows above move
  // it to 143, where the next key has to find it.
  rerender(after(63, files(90).toSpliced(80, 1)));
  press('ArrowDown');
  expect(chosen()).toBe('81');
});

it.each([
  ['the next one', 6, 'ArrowDown'],
  ['the last one before it', 8, 'ArrowUp'],
])(
  'leaves the keys on %s when a row has gone with its selection, and selects it by the next key',
  (_, gone, key) => {
    const onOpen = vi.fn();
    const { rerender } = render(<List rows={files(9)} />);
    press('End', ...Array.from({ length: 8 - gone }, () => 'ArrowUp'));
    // An explicit undefined takes the selection from the table, while `chosen` still shows the id
    // of the row that has gone.
    rerender(<List rows={files(9).toSpliced(gone, 1)} selectedId={undefined} onOpen={onOpen} />);
    expect(chosen()).toBe(`${gone}`);
    press('Enter');
    expect(onOpen.mock.calls).toEqual([[{ id: '7' }]]);
    // With nothing selected, the key selects the row on which the keys stand, 7, and does not move
    // past it.
    press(key);
    expect(chosen()).toBe('7');
  },
);

it('keeps what is in view when rows come in above it or all become lower, but shows them at the top', () => {
  const { rerender } = render(<List rows={files(90)} />);
  const scrolled = (top: number) => fireEvent.scroll(table(), { target: { scrollTop: top } });
  scrolled(20 * ROW);
  rerender(<List rows={files(95, -5)} />);
  // Five rows came in above, so the same row is now 25 rows down, at 1325 px instead of 1060.
  expect(table().scrollTop).toBe(25 * ROW);
  rerender(<List rows={files(95, -5)} rowHeight={50} />);
  expect(table().scrollTop).toBe(25 * 50);
  scrolled(0);
  rerender(<List rows={files(100, -10)} rowHeight={50} />);
  // At the very top the position is kept instead of the row, so that new rows show.
  expect(table().scrollTop).toBe(0);
  expect(screen.getAllByRole('row')[1]!.textContent).toBe('-10');
});

it('follows the current row when all become higher, unless it stood out of view', () => {
  const { rerender } = render(<List rows={files(90)} />);
  // Leads to row 7, which ends at 424 px. With rows of 90 px it would end at 720, below the view
  // of 570.
  press(...Array.from({ length: 8 }, () => 'ArrowDown'));
  rerender(<List rows={files(90)} rowHeight={90} />);
  expect(table().scrollTop).toBeGreaterThan(0);
  rerender(<List rows={files(90)} />);
  press('End', ...Array.from({ length: 78 }, () => 'ArrowUp'));
  expect(chosen()).toBe('11');
  // Row 11 starts at 583 px and is out of view, so the change of height must not scroll to it.
  fireEvent.scroll(table(), { target: { scrollTop: 0 } });
  rerender(<List rows={files(90)} rowHeight={90} />);
  expect(table().scrollTop).toBe(0);
});

it('keeps its place among rows that are not loaded, and asks again for those that were dropped', () => {
  const onView = vi.fn();
  const { rerender } = render(<List rows={loaded(90)} rowHeight={90} onView={onView} />);
  fireEvent.scroll(table(), { target: { scrollTop: 10.5 * 90 } });
  rerender(<List rows={loaded(90)} rowHeight={52} onView={onView} />);
  // Without ids to hold on to, the place is kept as a number of rows, including the half row.
  expect(table().scrollTop).toBe(10.5 * 52);

  // Like a browser, does not scroll beyond the end of the list.
  const length = table().firstElementChild as HTMLElement;
  let top = 0;
  // The setter stores what is asked for, and the getter caps it at the end of the list. `top` thus
  // shows what the table has written, uncapped.
  Object.defineProperty(table(), 'scrollTop', {
    get: () => Math.min(top, parseInt(length.style.height) - table().clientHeight),
    set: (value: number) => (top = value),
  });
  rerender(<List rows={loaded(90)} rowHeight={90} onView={onView} />);
  fireEvent.scroll(table(), { target: { scrollTop: 80 * 90 } });
  rerender(<List rows={loaded(90)} rowHeight={52} onView={onView} />);
  expect(top).toBe(80 * 52);

  rerender(<List rows={loaded(0)} rowHeight={52} onView={onView} />);
  onView.mockClear();
  rerender(<List rows={loaded(90)} rowHeight={52} onView={onView} />);
  rerender(<List rows={{ length: 0, at: () => undefined }} rowHeight={52} onView={onView} />);
  // The range includes its last index, 89 of 90 rows. An empty list is reported as 0 to 0.
  expect(onView.mock.calls).toEqual([[75, 89], [0, 0]]); // prettier-ignore
});

it('draws a row as often as it stands in the list', () => {
  // React reports duplicate keys through `console.error`, so rows with equal ids but also equal
  // keys would fail the test.
  vi.spyOn(console, 'error').mockImplementation((text) => expect.fail(String(text)));
  render(<List rows={[...files(2), ...files(2)]} />);
  expect(screen.getAllByRole('row').map((row) => row.textContent)).toEqual(['Название', '0', '1', '0', '1']);
});

it.each([
  [2000, 3],
  [400, 2],
  [100, 1],
])('has in %i pixels room for so many columns: %i', (room, count) => {
  // Two columns need 300 px and three need 450, so 400 px hold two. One column stays even in 100
  // px, less than its minimum.
  const sized = ['name', 'email', 'title'].map((id) => ({ id, share: 1, minWidth: 150 }));
  expect(columnsInRoom(sized, room)).toBe(count);
});
