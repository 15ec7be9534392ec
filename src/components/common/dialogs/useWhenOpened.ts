import { useState } from 'react';

/** What a question or panel is about: the value of the moment when it opened, whatever changes in the list behind it. */
export function useWhenOpened<T>(value: T, isOpen: boolean): T {
  const [opened, setOpened] = useState({ value, isOpen });
  if (opened.isOpen === isOpen) return opened.value;
  const next = { value: isOpen ? value : opened.value, isOpen };
  setOpened(next);
  return next.value;
}
