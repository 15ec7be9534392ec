/*
 * Wraps the tree of groups in a drawer of the top bar. Clicking a group passes its id to the
 * caller and does not close the drawer, so closing is up to the caller.
 */
import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';
import { ContactGroupTree } from './tree/ContactGroupTree';

interface MoveToGroupPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly chosenGroup?: number;
  readonly choose: (groupId: number) => void;
}

/** Lists the address books and groups to which contacts can be moved. */
export const MoveToGroupPanel = ({ isOpen, close, chosenGroup, choose }: MoveToGroupPanelProps) => (
  <TopBarDrawer isOpen={isOpen} close={close} title="Переместить в группу" width={600}>
    <ContactGroupTree chosenGroup={chosenGroup} onGroup={({ group }) => choose(group.id)} />
  </TopBarDrawer>
);
