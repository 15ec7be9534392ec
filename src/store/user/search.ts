import type { SortParams, UserState } from './userState';

const LONGEST_HISTORY = 10;

export interface SearchEntry {
  readonly searchString: string;
  readonly fullRoute: string;
}

/** A text that is there already keeps its place; the oldest goes when there are too many. */
export function addToSearchHistory(state: UserState, { searchString, fullRoute }: SearchEntry): void {
  const texts = (state.searchHistory[fullRoute] ??= []);
  if (!searchString.trim() || texts.includes(searchString)) return;
  texts.push(searchString);
  if (texts.length > LONGEST_HISTORY) texts.shift();
}

export function removeFromSearchHistory(state: UserState, { searchString, fullRoute }: SearchEntry): void {
  const texts = state.searchHistory[fullRoute];
  if (texts) state.searchHistory[fullRoute] = texts.filter((text) => text !== searchString);
}

export function changeSortParams(
  state: UserState,
  { index, data }: { index: string; data: Partial<SortParams> },
): void {
  state.sortParams[index] = { ...state.sortParams[index], ...data } as SortParams;
}
