// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, it } from 'vitest';
import { keepFocus } from './keepFocus';

it('takes the second half of a double click for no press of what the first one has brought', () => {
  document.body.innerHTML = '<main><button></button></main><main><input></main>';
  keepFocus();
  const isTaken = (name: string, detail: number) =>
    fireEvent.mouseDown(document.querySelector(name)!, { detail });
  expect([isTaken('button', 1), isTaken('input', 2)]).toEqual([true, false]);
  expect([isTaken('input', 1), isTaken('input', 2)]).toEqual([true, true]);
});
