/*
 * Lets the user search the current tab by typed text, by an earlier search or through the screen's
 * filter form. The applied search lives in the store and the typed text in local state. Typing
 * changes only the local text, `submit` dispatches it, and a changed applied search then
 * overwrites it. `useAutocomplete` supplies the keyboard and list behaviour of the history, while
 * this component controls when the list is open. The parent keys the box by route, so local state
 * starts anew for another tab.
 */
import ClickAwayListener from '@mui/material/ClickAwayListener';
import Paper from '@mui/material/Paper';
import { styled } from '@mui/material/styles';
import useAutocomplete from '@mui/material/useAutocomplete';
import { History, Search as SearchIcon, SlidersHorizontal, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { applySearch, clearSearch } from '../../../store/searchActions';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { useShortcuts } from '../../common/keyboard/useShortcuts';
import type { Search, SearchChip } from '../area';
import { useTabKey, useTabRoute } from '../tabPlace';
import { SearchChips } from './SearchChips';

/**
 * The positioned ancestor of `Below`: the history list and the filter form take their place and
 * width from it.
 */
const Place = styled('div')(({ theme: { look } }) => ({
  position: 'relative',
  // Shrinks long before the panels beside it.
  flex: '0 1000 622px',
  minWidth: look.size.drawerWide,
}));

const Box = styled('div')(({ theme: { look, palette, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  height: look.size.field,
  padding: '0 2px 0 12px',
  border: `1px solid ${look.line.strong}`,
  borderRadius: look.radius.small,
  backgroundColor: look.surface.paper,
  color: look.icon.rest,
  '& > svg': { flex: 'none' },
  '& > span + span': { marginLeft: -4 },
  '& .MuiIconButton-root': { color: 'inherit', '&:hover': { color: look.icon.hover } },
  '& [aria-pressed=true]': { backgroundColor: look.row.selected },
  '& input': {
    ...typography.body2,
    flex: 1,
    minWidth: 60,
    border: 0,
    padding: 0,
    outline: 'none',
    backgroundColor: 'transparent',
    color: palette.text.primary,
    '&::placeholder': { color: look.icon.rest, opacity: 1 },
  },
  '&:has(input:focus)': { outline: `2px solid ${look.focus.color}`, outlineOffset: 1 },
}));

const Below = styled(Paper)(({ theme: { look, zIndex } }) => ({
  position: 'absolute',
  zIndex: zIndex.modal,
  top: look.size.field + 4,
  right: 0,
  width: '100%',
  // In a zoomed window, the search box is narrower than the filter form needs.
  '&[role=dialog]': { minWidth: 560 },
  borderRadius: look.radius.floating,
}));

/**
 * `useAutocomplete` marks the highlighted option with the `Mui-` classes, while the focus stays in
 * the input. The delete button is hidden by `visibility`, so it keeps its space and the text does
 * not move when it appears.
 */
const Options = styled('ul')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  margin: 0,
  padding: '4px 0',
  maxHeight: 430,
  overflowY: 'auto',
  listStyle: 'none',
  '& li': {
    display: 'flex',
    alignItems: 'center',
    gap: 12,
    height: look.size.menuRow,
    padding: '0 8px 0 14px',
    color: look.icon.rest,
    cursor: 'default',
    '&.Mui-focused': { backgroundColor: look.row.selected },
    '&.Mui-focusVisible': {
      outline: `2px solid ${look.focus.color}`,
      outlineOffset: look.focus.offsetInside,
    },
    '& .text': { flex: 1, color: palette.text.primary },
    '& button': { visibility: 'hidden' },
    '&.Mui-focused button': { visibility: 'visible' },
  },
}));

/**
 * Shared constants, because a selector that returned a new `[]` on each run would look changed
 * after every store update and render the box again.
 */
const NO_CHIPS: readonly SearchChip[] = [];
const NO_HISTORY: readonly string[] = [];

/** Searches on Enter or when an earlier search is chosen, not while the user types. */
export const SearchBox = ({ search }: { readonly search: Search }) => {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const key = useTabKey();
  // The screen's own text wins, even when it is empty, since `??` passes over only null and
  // undefined. Next comes the string stored for the route.
  const applied = useAppSelector(
    (state) => search.text?.(state, key) ?? state.user.searchString[route] ?? '',
  );
  const history = useAppSelector(({ user }) => user.searchHistory[route] ?? NO_HISTORY);
  const chips = useAppSelector((state) => search.chips?.(state, key) ?? NO_CHIPS);
  const isFiltered = useAppSelector((state) => search.isFiltered?.(state, key));
  const [text, setText] = useState(applied);
  const [lastApplied, setLastApplied] = useState(applied);
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);
  const [isFilterOpen, setIsFilterOpen] = useState(false);
  /** The earlier search that is highlighted in the list. */
  const highlighted = useRef<string>(undefined);
  const filterButton = useRef<HTMLButtonElement>(null);
  const { Filter } = search;

  // If the search changes elsewhere, for instance in the filter form, show the new one instead of the typed text.
  if (lastApplied !== applied) {
    // Setting state while rendering makes React render again at once, before the old text is
    // shown. Updating `lastApplied` makes the condition false the next time and so prevents an
    // endless loop.
    setLastApplied(applied);
    setText(applied);
  }

  useShortcuts({
    'Ctrl+F': () => {
      // Finds the input by its id, so the id must match the one set below and be unique in the
      // page.
      const field = document.querySelector<HTMLInputElement>('#search');
      field?.focus();
      field?.select();
    },
  });

  // Used for typed text and chosen history entries alike. The history list closes even when
  // nothing is dispatched. An empty string is applied as a search but is not added to the history.
  const submit = (searchString: string): void => {
    setIsHistoryOpen(false);
    // Unchanged text may be only a summary of the active filter. Searching for it would remove the filter.
    if (isFiltered && searchString === applied) return;
    setText(searchString);
    dispatch(applySearch({ route, text: searchString }));
    if (searchString) dispatch(userActions.addToSearchHistory({ searchString, fullRoute: route }));
  };

  const forget = (searchString: string): void => {
    dispatch(userActions.removeFromSearchHistory({ searchString, fullRoute: route }));
  };

  // For Escape and the form's own `close`. The focused element may vanish with the form, so the
  // focus goes back to the button. A click elsewhere closes the form without this, and leaves the
  // focus alone.
  const leaveFilter = (): void => {
    setIsFilterOpen(false);
    filterButton.current?.focus();
  };

  const toggleFilter = (): void => {
    setIsHistoryOpen(false);
    // `isFilterOpen` keeps the value of this render, so in the condition below, true means that
    // the form is being closed.
    setIsFilterOpen(!isFilterOpen);
    // On screens without `search.text`, such as the journal, the filter button also clears the search and the filter when it
    // closes the form.
    if (isFilterOpen && applied && !search.text) dispatch(applySearch({ route, text: '' }));
  };

  // The value stays null, so choosing the same entry twice in a row still counts as a change and
  // searches again. `freeSolo` lets Enter submit text that is not in the history. The options are
  // a reversed copy, which leaves the array in the store untouched, and the hook offers only those
  // that match the typed text.
  const { getRootProps, getInputProps, getListboxProps, getOptionProps, groupedOptions, popupOpen } =
    useAutocomplete({
      freeSolo: true,
      options: history.toReversed(),
      value: null,
      inputValue: text,
      open: isHistoryOpen && !isFilterOpen,
      onOpen: () => setIsHistoryOpen(true),
      onClose: () => setIsHistoryOpen(false),
      // The hook also reports other reasons, such as a selected option. Those are ignored here,
      // because `submit` sets the text then.
      onInputChange: (_, value, reason) => {
        if (reason !== 'input') return;
        setText(value);
        setIsHistoryOpen(true);
      },
      onHighlightChange: (_, option) => {
        highlighted.current = option ?? undefined;
      },
      onChange: (_, value) => value && submit(value),
    });

  return (
    <ClickAwayListener
      // With "onClick", a select list that opens under the pointer would receive the click and close the filter.
      mouseEvent="onMouseDown"
      onClickAway={() => setIsFilterOpen(false)}
    >
      <Place
        role="search"
        onKeyDown={(event) => {
          if (event.key === 'Escape' && isFilterOpen) leaveFilter();
        }}
        // If the user empties the box without pressing Enter, show the text again, because the list is still filtered by it.
        onBlur={() => text === '' && setText(applied)}
      >
        <Box {...getRootProps()}>
          <SearchIcon size={18} aria-hidden />
          {!isFilterOpen && chips.length > 0 && (
            <SearchChips chips={chips} openFilter={() => setIsFilterOpen(true)} />
          )}
          <input
            {...getInputProps()}
            id="search"
            placeholder={chips.length > 0 ? undefined : 'Поиск'}
            aria-label="Поиск"
            onClick={() => setIsFilterOpen(false)}
            onKeyDown={(event) => {
              const choice = highlighted.current;
              // With `freeSolo`, the hook reports Enter only for text that is not empty or for a
              // highlighted option. Enter in an emptied box is therefore submitted here, which
              // removes the text search.
              if (event.key === 'Enter' && !text && !choice) submit('');
              if (event.key !== 'Delete' || !event.shiftKey || !choice) return;
              // Shift+Delete removes the highlighted entry from the history. Without this line,
              // the browser could also cut or delete text in the input.
              event.preventDefault();
              forget(choice);
            }}
          />
          {(text || chips.length > 0) && (
            <AppIconButton
              title="Удалить запрос"
              icon={<X size={18} />}
              clickAction={() => {
                // Needed for text that was typed but not applied: if `applied` is already empty,
                // it does not change, and the comparison above would not reset the box.
                setText('');
                dispatch(clearSearch({ route }));
              }}
            />
          )}
          {Filter && (
            <AppIconButton
              title="Открыть фильтр"
              isOn={isFiltered}
              buttonRef={filterButton}
              icon={<SlidersHorizontal size={18} />}
              clickAction={toggleFilter}
            />
          )}
        </Box>
        {popupOpen && groupedOptions.length > 0 && (
          <Below elevation={1}>
            <Options {...getListboxProps()}>
              {(groupedOptions as string[]).map((option, index) => {
                // React wants the key passed directly and not within spread props, so it is taken
                // out first.
                const { key: optionKey, ...props } = getOptionProps({ option, index }) as { key: string };
                return (
                  <li key={optionKey} {...props}>
                    <History size={18} aria-hidden />
                    <EllipsisText className="text">{option}</EllipsisText>
                    <AppIconButton
                      small
                      title="Удалить из истории"
                      icon={<X size={16} strokeWidth={2} />}
                      clickAction={(event) => {
                        // The click would otherwise reach the list item, whose handler chooses the
                        // option and starts a search for it.
                        event.stopPropagation();
                        forget(option);
                      }}
                    />
                  </li>
                );
              })}
            </Options>
          </Below>
        )}
        {isFilterOpen && Filter && (
          <Below elevation={1} role="dialog" aria-label="Фильтр">
            <Filter close={leaveFilter} />
          </Below>
        )}
      </Place>
    </ClickAwayListener>
  );
};
