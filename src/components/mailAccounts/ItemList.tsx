import { styled } from '@mui/material/styles';
import Switch from '@mui/material/Switch';
import { type ReactNode, useState } from 'react';
import { useLastDefined } from '../common/dialogs/useLastDefined';
import { DragGrip } from '../common/DragGrip';
import { LinkButton } from '../common/actions/LinkButton';
import { DeleteItemDialog } from './DeleteItemDialog';

const Head = styled('header')(({ theme: { palette, typography } }) => ({
  display: 'flex',
  alignItems: 'baseline',
  gap: 24,
  marginTop: 24,
  '& > h2': { ...typography.body2, margin: 0, color: palette.text.secondary },
}));

const List = styled('ol')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  maxWidth: 1100,
  margin: '8px 0 0 -26px',
  padding: 0,
  listStyle: 'none',
  '& > li': {
    display: 'flex',
    alignItems: 'flex-start',
    gap: 8,
    padding: '10px 0',
    borderBottom: `1px solid ${look.line.soft}`,
    '&:hover': { backgroundColor: look.row.hover },
    '&.dragged': { backgroundColor: look.row.ticked },
  },
  '& .grip': { paddingTop: 1 },
  '& .MuiSwitch-root': { marginTop: 3 },
  '& .texts': { flex: 1, minWidth: 0, marginLeft: 4, overflowWrap: 'anywhere' },
  '& .texts > button': {
    display: 'block',
    maxWidth: '100%',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  '& .end': { flexShrink: 0, display: 'flex', minWidth: 40, justifyContent: 'flex-end' },
}));

interface ListedItem {
  readonly id: string;
  readonly name: string;
  readonly enable: boolean;
}

/** Names the deleted items for the title and the question of `DeleteItemDialog`: "правила", "правило". */
type Words = readonly [head: string, message: string];

/** Moves an item to the place of the target. The items in between move by one. */
function moveItem<Item extends ListedItem>(
  list: readonly Item[],
  id: string,
  target: string,
): readonly Item[] {
  const from = list.findIndex((item) => item.id === id);
  const to = list.findIndex((item) => item.id === target);
  return from === -1 || to === -1 ? list : list.toSpliced(from, 1).toSpliced(to, 0, list[from]!);
}

interface ItemActions {
  readonly toggle: () => void;
  readonly askToDelete: () => void;
}

interface ItemListProps<Item extends ListedItem> {
  readonly title: string;
  readonly items: readonly Item[];
  /** "Удалить все" is offered if there are at least so many items. */
  readonly fewestToDeleteAll: number;
  readonly words: { readonly one: Words; readonly all: Words };
  readonly hasFailed: (item: Item) => boolean;
  /** Texts below the name. */
  readonly lines: (item: Item) => ReactNode;
  /** Buttons at the end of the row. */
  readonly end: (item: Item, actions: ItemActions) => ReactNode;
  readonly open: (item: Item) => void;
  /** Takes a function instead of a new list, because the stored list may differ from `items`. */
  readonly change: (change: (items: readonly Item[]) => readonly Item[]) => void;
}

/** List of the rules or mailings of an account. Items can be switched on and off, opened, moved and deleted. */
export function ItemList<Item extends ListedItem>({
  title,
  items,
  fewestToDeleteAll,
  words,
  hasFailed,
  lines,
  end,
  open,
  change,
}: ItemListProps<Item>) {
  const [dragged, setDragged] = useState<string>();
  /** Id of the item that the user wants to delete, or "all". Undefined while the question is closed. */
  const [asked, setAsked] = useState<string>();
  const [head, message] = useLastDefined(asked) === 'all' ? words.all : words.one;
  if (items.length === 0) return null;

  const move = (id: string, target: string | undefined): void => {
    if (target !== undefined && target !== id) change((list) => moveItem(list, id, target));
  };
  /** Sets the opposite of what the user sees. The stored value may differ if the last change could not be saved. */
  const toggle = ({ id, enable }: Item): void =>
    change((list) => list.map((item) => (item.id === id ? { ...item, enable: !enable } : item)));

  return (
    <>
      <Head>
        <h2>{title}</h2>
        {items.length >= fewestToDeleteAll && (
          <LinkButton onClick={() => setAsked('all')}>Удалить все</LinkButton>
        )}
      </Head>
      <List aria-label={title}>
        {items.map((item, index) => (
          <li
            key={item.id}
            className={item.id === dragged ? 'dragged' : undefined}
            draggable
            onDragStart={() => setDragged(item.id)}
            onDragEnd={() => setDragged(undefined)}
            onDragOver={(event) => dragged !== undefined && event.preventDefault()}
            onDrop={() => dragged !== undefined && move(dragged, item.id)}
          >
            <span className="grip">
              <DragGrip name={item.name} onStep={(by) => move(item.id, items[index + by]?.id)} />
            </span>
            <Switch
              checked={item.enable}
              slotProps={{ input: { 'aria-label': item.name } }}
              onChange={() => toggle(item)}
            />
            <div className="texts">
              <LinkButton
                sx={hasFailed(item) ? { color: 'error.main' } : undefined}
                onClick={() => open(item)}
              >
                {item.name}
              </LinkButton>
              {lines(item)}
            </div>
            <div className="end">
              {end(item, { toggle: () => toggle(item), askToDelete: () => setAsked(item.id) })}
            </div>
          </li>
        ))}
      </List>
      <DeleteItemDialog
        {...{ head, message }}
        showDialog={asked !== undefined}
        closeDialog={() => setAsked(undefined)}
        onClick={() => change((list) => (asked === 'all' ? [] : list.filter(({ id }) => id !== asked)))}
      />
    </>
  );
}
