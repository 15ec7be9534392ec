import { useState } from 'react';
import { UnsavedQuestion } from '../common/dialogs/UnsavedQuestion';
import { useChanges } from './useChanges';

/** For panels with a form: whoever leaves one with unsaved changes is asked first, and so is whoever closes its tab. */
export function useUnsaved(areThere: boolean, leave: () => void) {
  const [isAsked, setIsAsked] = useState(false);
  useChanges(areThere);
  return {
    ask: areThere ? () => setIsAsked(true) : undefined,
    /** Drawn beside the panel. */
    question: (
      <UnsavedQuestion
        isOpen={isAsked && areThere}
        close={() => setIsAsked(false)}
        leave={() => {
          setIsAsked(false);
          leave();
        }}
      />
    ),
  };
}
