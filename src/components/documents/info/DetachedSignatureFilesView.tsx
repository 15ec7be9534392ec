/*
 * Shows which two files belong to the check of a detached signature, the document and the
 * signature file, and puts the overview of the signatures below them. If the signed document was
 * not found, a message with a link for choosing it replaces the whole report. The link and the
 * pencil button both start the same new check, whose result comes back through the `document`
 * prop.
 */
import Link from '@mui/material/Link';
import { styled } from '@mui/material/styles';
import Typography from '@mui/material/Typography';
import { FileX2, Pencil } from 'lucide-react';
import { baseName } from '../../../shared/files/baseName';
import { checkSignatures } from '../../../store/documents/checkSignatures';
import { isDocumentMissing } from '../../../store/documents/signatureVerdict';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { hasServiceSentDocument } from '../../../store/webApi/commandTabs';
import type { DocumentFileEntry } from '../../../types/documents';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { EmptyList } from '../../common/panels/EmptyList';
import { PanelSection } from '../../common/panels/PanelSection';
import { useTabRoute } from '../../shell/tabPlace';
import { SignatureOverview } from './SignatureOverview';
import { VerdictBox } from './VerdictBox';

/**
 * The fixed label width makes the names in both rows start at the same place. `minWidth: 0` lets a
 * long name shrink, because a flex item otherwise stays at least as wide as its content.
 */
const Row = styled('div')(({ theme: { palette } }) => ({
  display: 'flex',
  alignItems: 'center',
  minHeight: 44,
  padding: '0 8px 0 16px',
  '& > .label': { width: 136, flexShrink: 0, color: palette.text.secondary },
  '& > .name': { flex: 1, minWidth: 0 },
}));

/** Report on a detached signature. Begins with the document that it was checked against. */
export function DetachedSignatureFilesView({ document }: { readonly document: DocumentFileEntry }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // A document that was sent by the service cannot be replaced here, so the pencil button is left
  // out for it.
  const isDocumentSent = useAppSelector((state) => hasServiceSentDocument(state, route, document.path));
  // Checks only this signature file, and asks for the dialog in which the document is chosen.
  const choose = () => void dispatch(checkSignatures(route, [document], { showDialog: true }));
  // This early return has to stay below the hooks, because React needs the same hooks in each
  // render and the result can change between renders.
  if (isDocumentMissing(document.signProps)) {
    return (
      <EmptyList icon={FileX2} text="Проверка отсоединённой подписи невозможна.">
        <Typography variant="body2" color="textSecondary">
          Не найден подписанный документ.
        </Typography>
        <Link component="button" variant="body2" onClick={choose}>
          Указать путь к файлу.
        </Link>
      </EmptyList>
    );
  }
  // The name of the document is taken from the first signature. Without signatures or without
  // `originalFile` the name is empty, and the row is still shown.
  return (
    <>
      <PanelSection title="Проверяемые файлы">
        <VerdictBox>
          <Row>
            <span className="label">Документ</span>
            <div className="name">
              <EllipsisFileName name={baseName(document.signProps?.[0]?.originalFile ?? '')} />
            </div>
            {!isDocumentSent && (
              <AppIconButton
                small
                title="Заменить документ"
                icon={<Pencil size={18} />}
                clickAction={choose}
              />
            )}
          </Row>
          <Row>
            <span className="label">Файл подписи</span>
            <div className="name">
              <EllipsisFileName name={document.name} />
            </div>
          </Row>
        </VerdictBox>
      </PanelSection>
      <SignatureOverview document={document} />
    </>
  );
}
