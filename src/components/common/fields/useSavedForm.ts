import { type FormEvent, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { showFirstFault } from './showFirstFault';

interface SavedForm<Checked> {
  /** That of the `form`, where the accept button stands in another component. */
  readonly id?: string;
  /** Marks what is wrong, and gives what is to be saved when nothing is. */
  readonly check: () => Checked | undefined | Promise<Checked | undefined>;
  readonly save: (checked: Checked) => Promise<unknown>;
}

/**
 * What happens on "Сохранить" in every form: the first thing to correct comes into view and gets the keyboard, and what is
 * right is saved once, however often the button is pressed. Meanwhile nothing can be changed that would not be saved. `form` goes to the form,
 * `button` to its `DialogButtonRow`.
 */
export function useSavedForm<Checked>({ id: givenId, check, save }: SavedForm<Checked>) {
  const ownId = useId();
  const id = givenId ?? ownId;
  const element = useRef<HTMLFormElement>(null);
  const isTaken = useRef(false);
  const [isSaving, setIsSaving] = useState(false);

  async function submit(): Promise<void> {
    if (isTaken.current) return;
    isTaken.current = true;
    const focused = document.activeElement;
    try {
      const checking = check();
      if (checking !== undefined) setIsSaving(true);
      const checked = await checking;
      if (checked !== undefined) await save(checked);
    } finally {
      isTaken.current = false;
      // Drawn at once: a form that takes no input shows no fault, and gets no focus.
      flushSync(() => setIsSaving(false));
      // Drawn by then. It may have been scrolled away, or lie on another page of the form; saving finds faults, too.
      requestAnimationFrame(() => {
        if (element.current && showFirstFault(element.current)) return;
        if (document.activeElement === document.body) (focused as HTMLElement | null)?.focus();
      });
    }
  }

  return {
    isSaving,
    form: {
      ref: element,
      id,
      noValidate: true,
      inert: isSaving,
      onSubmit: (event: FormEvent): void => {
        event.preventDefault();
        void submit();
      },
    },
    button: { form: id, disabled: isSaving },
  };
}
