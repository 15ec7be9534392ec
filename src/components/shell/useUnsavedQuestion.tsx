import { useState } from 'react';
import { UnsavedQuestion } from '../common/dialogs/UnsavedQuestion';
import { useUnsavedChanges } from './useUnsavedChanges';

/** For panels with a form: asks before unsaved changes are lost, both when the panel and when its tab is closed. */
export function useUnsavedQuestion(hasChanges: boolean, leave: () => void) {
  const [isAsked, setIsAsked] = useState(false);
  useUnsavedChanges(hasChanges);
  return {
    ask: hasChanges ? () => setIsAsked(true) : undefined,
    /** Dialog to render beside the panel. */
    question: (
      <UnsavedQuestion
        isOpen={isAsked && hasChanges}
        close={() => setIsAsked(false)}
        leave={() => {
          setIsAsked(false);
          leave();
        }}
      />
    ),
  };
}
