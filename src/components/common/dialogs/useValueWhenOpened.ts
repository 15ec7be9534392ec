import { useState } from 'react';

/** Returns the value from when a dialog or panel opened, so that later changes in the list behind it have no effect. */
export function useValueWhenOpened<T>(value: T, isOpen: boolean): T {
  const [opened, setOpened] = useState({ value, isOpen });
  if (opened.isOpen === isOpen) return opened.value;
  const next = { value: isOpen ? value : opened.value, isOpen };
  setOpened(next);
  return next.value;
}
