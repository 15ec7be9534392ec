import { type FormEvent, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { showFirstFault } from './showFirstFault';

interface SavedForm<Checked> {
  /** Id of the `form`, if the accept button is in another component. */
  readonly id?: string;
  /** Marks invalid fields. Returns the data to be saved, or undefined if a field is invalid. */
  readonly check: () => Checked | undefined | Promise<Checked | undefined>;
  readonly save: (checked: Checked) => Promise<unknown>;
}

/**
 * Submits a form when the user clicks "Сохранить". Shows and focuses the first invalid field, or saves the data once, however
 * often the button is clicked. The form takes no input while it is saved, because later changes would be lost. Pass `form` to the
 * form element and `button` to its `DialogButtonRow`.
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
      // Renders the form at once, because its fields cannot get the focus while it is `inert`.
      flushSync(() => setIsSaving(false));
      // In the next frame, all invalid fields are marked and visible, including those that `save` has found or that are on
      // another page of the form.
      requestAnimationFrame(() => {
        if (element.current && showFirstFault(element.current)) return;
        // While the form was `inert`, the page or dialog around it may have got the focus.
        if (document.activeElement?.contains(focused)) (focused as HTMLElement | null)?.focus();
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
