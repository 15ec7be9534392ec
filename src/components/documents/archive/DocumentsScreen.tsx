import { SectionDrawer } from '../../common/panels/SectionDrawer';
import { SideBySide } from '../../common/layout';
import { ArchiveDocumentList } from './ArchiveDocumentList';
import { DocumentsDrawer } from './DocumentsDrawer';

/** Start page for working with documents: the Archive, and attachments of letters. */
export const DocumentsScreen = () => (
  <SideBySide>
    <SectionDrawer>
      <DocumentsDrawer />
    </SectionDrawer>
    <ArchiveDocumentList />
  </SideBySide>
);
