import type { SortParams, UserState } from './userState';

const LONGEST_HISTORY = 10;

export interface SearchEntry {
  readonly searchString: string;
  readonly fullRoute: string;
}

/** Adds a text to the search history of a tab, unless it is already there. If there are too many, the oldest one is removed. */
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
