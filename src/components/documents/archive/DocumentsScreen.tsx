import { SectionDrawer } from '../../common/panels/SectionDrawer';
import { SideBySide } from '../../common/layout';
import { ArchiveDocumentList } from './ArchiveDocumentList';
import { DocumentsDrawer } from './DocumentsDrawer';

/** Where work on documents begins: what is kept in the documents folder, and what has come by mail. */
export const DocumentsScreen = () => (
  <SideBySide>
    <SectionDrawer>
      <DocumentsDrawer />
    </SectionDrawer>
    <ArchiveDocumentList />
  </SideBySide>
);
