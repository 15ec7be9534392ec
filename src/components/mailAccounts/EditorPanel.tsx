import { X } from 'lucide-react';
import { Fragment, type ReactNode, useState } from 'react';
import { AppIconButton } from '../common/actions/AppIconButton';
import { PanelHead } from '../common/panels/PanelHead';
import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';
import { useUnsaved } from '../shell/useUnsaved';

const WIDTH = 640;

export interface EditorExits {
  /** Closes the panel; what was not saved is given up. */
  readonly leave: () => void;
  /** The same, but asks before something is lost. */
  readonly askAndLeave: () => void;
  /** Whether leaving would lose something. */
  readonly onEdited: (isEdited: boolean) => void;
}

interface EditorPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly title: string;
  /** A form, which begins anew each time the panel opens. */
  readonly children: (exits: EditorExits) => ReactNode;
}

/** Where a rule or a mailing is edited. A stray click beside the panel loses nothing. */
export function EditorPanel({ isOpen, close, title, children }: EditorPanelProps) {
  const [isEdited, setIsEdited] = useState(false);
  // The panel may open again before it has slid away.
  const [{ wasOpen, count }, setOpening] = useState({ wasOpen: isOpen, count: 0 });
  if (isOpen !== wasOpen) setOpening({ wasOpen: isOpen, count: isOpen ? count + 1 : count });
  const leave = (): void => {
    setIsEdited(false);
    close();
  };
  const { ask, question } = useUnsaved(isEdited, leave);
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
