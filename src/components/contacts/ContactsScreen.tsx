/*
 * Lays out the contacts section: a drawer with the side bar on the left, and beside it the toolbar
 * above the table. The store's flag for the right panel decides whether that panel is rendered,
 * and the table is told the same value so both agree.
 */
import { useAppSelector } from '../../store/state';
import { SideBySide, Stacked } from '../common/layout';
import { SectionDrawer } from '../common/panels/SectionDrawer';
import { ContactRightPanel } from './list/ContactRightPanel';
import { ContactsTable } from './list/ContactsTable';
import { ContactsToolbar } from './list/ContactsToolbar';
import { ContactsSideBar } from './sideBar/ContactsSideBar';

/** Shows the contacts of local address books, directories and CardDAV accounts. */
export function ContactsScreen() {
  const isPanelShown = useAppSelector(({ contacts }) => contacts.showRightPanel);
  return (
    <SideBySide>
      <SectionDrawer>
        <ContactsSideBar />
      </SectionDrawer>
      <Stacked>
        <ContactsToolbar />
        <SideBySide>
          <ContactsTable isBesidePanel={isPanelShown} />
          {isPanelShown && <ContactRightPanel />}
        </SideBySide>
      </Stacked>
    </SideBySide>
  );
}
