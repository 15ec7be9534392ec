import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';
import { ContactGroupTree } from './tree/ContactGroupTree';

interface MoveToGroupPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly chosenGroup?: number;
  readonly choose: (groupId: number) => void;
}

/** All address books and groups that a contact can lie in. */
export const MoveToGroupPanel = ({ isOpen, close, chosenGroup, choose }: MoveToGroupPanelProps) => (
  <TopBarDrawer isOpen={isOpen} close={close} title="Переместить в группу" width={600}>
    <ContactGroupTree chosenGroup={chosenGroup} onGroup={({ group }) => choose(group.id)} />
  </TopBarDrawer>
);
