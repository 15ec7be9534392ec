import { styled } from '@mui/material/styles';
import { CirclePlus, ExternalLink, PanelRight, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { storeForService } from '../../shared/certificates/storeForService';
import { viewCertificate } from '../../store/certificates/exportCertificate';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectHasCertificateViewer } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import {
  acceptExport,
  acceptImport,
  openExportCertificateChoice,
  removeFromExport,
} from '../../store/webApi/certificateCommands';
import { selectCommand } from '../../store/webApi/commandTabs';
import type { CertificateStoreName } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { CERTIFICATE_COLUMNS } from '../certificates/certificateColumns';
import { nameOfStore } from '../../shared/certificates/nameOfStore';
import { CertificateDetailsView } from '../certificateViews/CertificateDetailsView';
import { useCertificateChain } from '../certificateViews/useCertificateChain';
import type { MenuAction } from '../common/actions/ActionMenu';
import { AppIconButton } from '../common/actions/AppIconButton';
import { DetailsPanel } from '../common/panels/DetailsPanel';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { SideBySide, Stacked } from '../common/layout';
import { DataTable } from '../common/table/DataTable';
import { Toolbar } from '../common/actions/Toolbar';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabKey, useTabRoute } from '../shell/tabPlace';

/** Tabs for commands of web services that import, export or show certificates. */

const idOf = ({ hash, id }: PkiItem): string => hash ?? id ?? '';
const NONE: readonly PkiItem[] = [];

const Note = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  flexShrink: 0,
  padding: '12px 24px',
  textAlign: 'right',
  color: palette.text.secondary,
  backgroundColor: palette.background.paper,
}));

interface CertificateListProps {
  readonly certificates: readonly PkiItem[];
  /** Returns toolbar actions for the ticked certificates, or for the selected one if none is ticked. */
  readonly actionsFor?: (chosen: readonly PkiItem[]) => readonly MenuAction[];
  /** Executes the command. If omitted, there is nothing to decide, and no buttons are shown. */
  readonly accept?: () => void;
  /** The command cannot be executed; the note or the empty list shows why. */
  readonly isRefused?: boolean;
  /** Shown below the list: what `accept` will do, or why it is not possible. */
  readonly note?: string;
}

function CertificateList({ certificates, actionsFor, accept, isRefused, note }: CertificateListProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const hasViewer = useAppSelector(selectHasCertificateViewer);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const [selectedId, setSelectedId] = useState<string>();
  const [ticks, setTicks] = useState<readonly string[]>([]);
  const selected = certificates.find((one) => idOf(one) === selectedId) ?? certificates[0];
  const ticked = certificates.filter((one) => ticks.includes(idOf(one)));
  const chosen = ticked.length > 0 ? ticked : selected ? [selected] : [];
  const view = {
    text: 'Открыть',
    icon: <ExternalLink size={18} />,
    disabled: chosen.length !== 1,
    action: () => void dispatch(viewCertificate(route, chosen[0]!)),
  };
  return (
    <Stacked>
      <Toolbar
        ticks={
          actionsFor && {
            count: ticked.length,
            of: certificates.length,
            onChange: (isTicked) => setTicks(isTicked ? certificates.map(idOf) : []),
          }
        }
        actions={[...(hasViewer ? [view] : []), ...(actionsFor?.(chosen) ?? [])]}
      >
        <AppIconButton
          title="Просмотр"
          icon={<PanelRight />}
          isOn={isPanelShown}
          clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
        />
      </Toolbar>
      <SideBySide>
        <DataTable
          name="certificates"
          label="Сертификаты"
          columns={CERTIFICATE_COLUMNS}
          rows={certificates}
          idOf={idOf}
          isBesidePanel={isPanelShown}
          selectedId={selected && idOf(selected)}
          onSelect={(one) => setSelectedId(idOf(one))}
          {...(actionsFor && { ticked: ticked.map(idOf), onTick: setTicks })}
          empty={<EmptyTabPlaceholder tab="certificates" />}
        />
        {isPanelShown && (
          <DetailsPanel label="Сертификат">
            <CertificateDetailsView certsForRender={selected} fullRoute={route} />
          </DetailsPanel>
        )}
      </SideBySide>
      {note && <Note>{note}</Note>}
      {accept && (
        <DialogButtonRow
          cancelAction={() => dispatch(userActions.closeTab(route))}
          acceptTitle="Выполнить"
          acceptAction={accept}
          disabled={isRefused}
        />
      )}
    </Stacked>
  );
}

interface SentCertificateProps extends Pick<CertificateListProps, 'accept' | 'isRefused' | 'note'> {
  readonly certificate: PkiItem;
}

/** Shows the certificate that a web service has sent, and checks it, because that has not been done yet. */
function SentCertificate({ certificate, ...props }: SentCertificateProps) {
  const chain = useCertificateChain(certificate, useTabRoute());
  return <CertificateList certificates={[chain?.[0] ?? certificate]} {...props} />;
}

/** Asks whether to import a certificate that a web service has sent. */
export function ApiCertificateImportScreen() {
  const dispatch = useAppDispatch();
  const key = useTabKey();
  const command = useAppSelector((state) => selectCommand(state, 'importCertificate', key));
  // A closed tab may be rendered once more after its command is deleted.
  if (!command) return null;
  const { cert, storeName, bestStore } = command.question;
  // `store` is only for the note, which is shown if the service has asked for a store. Otherwise, the user chooses one in
  // `acceptImport`.
  const store = nameOfStore(storeName) ?? nameOfStore(bestStore);
  const isRefused = !storeForService(storeName, bestStore as CertificateStoreName, cert);
  const note = isRefused
    ? `Веб-сервис просит поместить сертификат в хранилище "${store}", а он не принадлежит удостоверяющему центру`
    : `Сертификат будет помещён в хранилище "${store}"`;
  return (
    <SentCertificate
      certificate={cert}
      isRefused={isRefused}
      note={storeName && note}
      accept={() => void dispatch(acceptImport(command))}
    />
  );
}

/** Lets the user choose the certificates that a web service receives. */
export function ApiCertificateExportScreen() {
  const dispatch = useAppDispatch();
  const key = useTabKey();
  const command = useAppSelector((state) => selectCommand(state, 'exportCertificates', key));
  const certificates = useAppSelector(({ webApi }) => webApi.exportedCertificates[key]) ?? NONE;
  if (!command) return null;
  return (
    <CertificateList
      certificates={certificates}
      actionsFor={(chosen) => [
        {
          text: 'Добавить',
          icon: <CirclePlus size={18} />,
          action: () => dispatch(openExportCertificateChoice(command)),
        },
        {
          text: 'Удалить',
          icon: <Trash2 size={18} />,
          disabled: chosen.length === 0,
          action: () => dispatch(removeFromExport(chosen, key)),
        },
      ]}
      // Sending ends the command, so an empty list cannot be sent: the web service would take it for the complete answer.
      isRefused={certificates.length === 0}
      accept={() => dispatch(acceptExport(command))}
    />
  );
}

/** Shows a certificate that a web service has sent. */
export function ApiCertificateInfoScreen() {
  const key = useTabKey();
  const command = useAppSelector((state) => selectCommand(state, 'showCertificate', key));
  return command && <SentCertificate certificate={command.question.cert} />;
}
