import { X } from 'lucide-react';
import { Fragment, type ReactNode, useState } from 'react';
import { AppIconButton } from '../common/actions/AppIconButton';
import { PanelHead } from '../common/panels/PanelHead';
import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';
import { useUnsavedQuestion } from '../shell/useUnsavedQuestion';

const WIDTH = 640;

export interface EditorExits {
  /** Closes the panel and discards unsaved changes. */
  readonly leave: () => void;
  /** Closes the panel, but asks first if there are unsaved changes. */
  readonly askAndLeave: () => void;
  /** Must be called with true when the form has unsaved changes, and with false when it has none. */
  readonly onEdited: (isEdited: boolean) => void;
}

interface EditorPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly title: string;
  /** Returns the form. It is created again each time the panel opens. */
  readonly children: (exits: EditorExits) => ReactNode;
}

/** Panel for editing a rule or a mailing. Unsaved changes are not lost by a click beside the panel. */
export function EditorPanel({ isOpen, close, title, children }: EditorPanelProps) {
  const [isEdited, setIsEdited] = useState(false);
  // `count` resets the form. Closing does not always unmount it, because the panel may open again while it slides away.
  const [{ wasOpen, count }, setOpening] = useState({ wasOpen: isOpen, count: 0 });
  if (isOpen !== wasOpen) setOpening({ wasOpen: isOpen, count: isOpen ? count + 1 : count });
  const leave = (): void => {
    setIsEdited(false);
    close();
  };
  const { ask, question } = useUnsavedQuestion(isEdited, leave);
  return (
    <>
      <TopBarDrawer isOpen={isOpen} close={leave} ask={ask} title={title} width={WIDTH} hasOwnHead>
        <PanelHead title={title}>
          <AppIconButton title="Закрыть" icon={<X />} clickAction={ask ?? leave} />
        </PanelHead>
        <Fragment key={count}>
          {children({ leave, askAndLeave: ask ?? leave, onEdited: setIsEdited })}
        </Fragment>
      </TopBarDrawer>
      {question}
    </>
  );
}
