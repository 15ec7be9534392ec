/*
 * Shows the details of one selected file and keeps them fresh. `DocumentInfoPanel` chooses between
 * a placeholder and `DocumentInfo`, which derives from the file which pages exist and what the
 * body shows. `useFreshFile` starts the checks and the reading of XML, and the results arrive as a
 * changed `file` prop, so nothing is copied into local state. A detail opened inside the report,
 * such as a certificate, takes over the panel: the tabs, the file icon and the print button go
 * away and a back button appears.
 */
import { Printer } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { isXmlExtension } from '../../../shared/files/extensions';
import { checkSignatures, checkWhenNeeded } from '../../../store/documents/checkSignatures';
import { loadMchdProps } from '../../../store/documents/loadMchdProps';
import { isSigned, signatureVerdict } from '../../../store/documents/signatureVerdict';
import { stepBack } from '../../../store/documents/tab/reportDetail';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { DetailsPanel } from '../../common/panels/DetailsPanel';
import { PanelBody } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { PanelHead } from '../../common/panels/PanelHead';
import { RefreshIconButton } from '../../common/actions/RefreshIconButton';
import { TabPanel } from '../../common/panels/TabPanel';
import { printFileReport } from '../../printing/printFileReport';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { FileIcon } from '../FileIcon';
import { FilePropertiesView } from './FilePropertiesView';
import { MchdPropertiesView } from './MchdPropertiesView';
import { SignatureReportView } from './SignatureReportView';
import { MchdPropertiesSkeleton } from './skeletons';
import { useReportDetail } from './useReport';
import { VerdictBox, VerdictRow } from './VerdictBox';

interface DocumentInfoPanelProps {
  readonly selectedFile: DocumentFileEntry | undefined;
  /** Why the selected file could not be opened. */
  readonly failure?: string;
}

/**
 * Details of the selected file, shown at the right of every list of files: signatures, power of attorney and file properties.
 * Checks the signatures again if their verdict is hours old.
 */
export function DocumentInfoPanel({ selectedFile, failure }: DocumentInfoPanelProps) {
  // Stored here so that the page "О документе" stays open when another file is selected.
  const [isOnFile, setIsOnFile] = useState(false);
  return (
    <DetailsPanel label="Документ" most={0.5}>
      {selectedFile ? (
        <DocumentInfo {...{ failure, isOnFile, setIsOnFile }} file={selectedFile} />
      ) : (
        <EmptyTabPlaceholder tab="documentInfo" />
      )}
    </DetailsPanel>
  );
}

interface DocumentInfoProps {
  readonly file: DocumentFileEntry;
  readonly failure: string | undefined;
  readonly isOnFile: boolean;
  readonly setIsOnFile: (isOnFile: boolean) => void;
}

function DocumentInfo({ file, failure, isOnFile, setIsOnFile }: DocumentInfoProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isCspAvailable = useAppSelector(({ user }) => user.aboutInfo.providerInfo.isCspAvailable);
  // `isReading` replaces the body with a skeleton, while `isBusy` only concerns the refresh
  // button.
  const { isReading, isBusy, refresh } = useFreshFile(file);
  const detail = useReportDetail(file.signProps);
  const hasSignatures = isSigned(file);
  // `null` means that the file was read but has no power of attorney to show. Here it is treated
  // like undefined, but in `useFreshFile` the two differ.
  const mchd = file.xmlProps ?? undefined;
  const verdict = signatureVerdict(file.signProps);
  // A signature report can be printed only with a final verdict. If there is a power of attorney,
  // this value is not consulted.
  const isKnown = verdict !== undefined && verdict !== 'failed' && verdict !== 'awaited';
  const row = useId();
  // Title of the first page, and also the sign that there are two pages. Signatures come before a
  // power of attorney. With neither it is undefined, so there are no tabs and no print button, and
  // the body shows the file properties.
  const first = hasSignatures ? 'О подписи' : mchd && 'О доверенности';

  // The order of the cases in the body matters. An open detail goes before the page "О документе":
  // with `isOnFile` true and a detail open, the second case is skipped and the signature report
  // gets the detail.
  return (
    <>
      <PanelHead
        title={<EllipsisFileName name={file.name} />}
        picture={!detail && <FileIcon file={file} size={34} />}
        back={detail && (() => dispatch(stepBack(route)))}
      >
        {!detail && first && (
          <AppIconButton
            title="Распечатать отчет"
            icon={<Printer />}
            disabled={!isCspAvailable || !(mchd ?? isKnown)}
            clickAction={() => void dispatch(printFileReport(route, file))}
          />
        )}
        <RefreshIconButton isBusy={isBusy} clickAction={refresh} />
      </PanelHead>
      {first && !detail && (
        <PageTabs
          {...{ row }}
          label="О файле"
          titles={[first, 'О документе']}
          value={isOnFile ? 1 : 0}
          onChange={(page) => setIsOnFile(page === 1)}
        />
      )}
      <TabPanel
        as={PanelBody}
        // A new `key` for each page, so that it is not scrolled like the previous one.
        key={`${file.id}\n${isOnFile}\n${detail?.kind}`}
        row={first && !detail ? row : undefined}
        index={isOnFile ? 1 : 0}
        sx={{ pt: detail ? 1 : undefined }}
      >
        {isReading ? (
          <MchdPropertiesSkeleton />
        ) : first === undefined || (isOnFile && !detail) ? (
          <>
            {failure && (
              <VerdictBox sx={{ mb: 2 }}>
                <VerdictRow name={file.name} isValid={false} words={['', 'Ошибка']} reason={failure} />
              </VerdictBox>
            )}
            <FilePropertiesView document={file} />
          </>
        ) : hasSignatures ? (
          <SignatureReportView file={file} detail={detail} />
        ) : (
          mchd && <MchdPropertiesView mchd={mchd} />
        )}
      </TabPanel>
    </>
  );
}

/** Checks the signatures of the shown file if it has no recent verdict, and reads XML files as powers of attorney. */
function useFreshFile(file: DocumentFileEntry) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Only undefined counts as unread. Testing for any empty value would read files with `null`
  // again at each change.
  const isUnread = isXmlExtension(file.extname) && file.xmlProps === undefined;
  /** The file that was read last. Some lists do not store the result in `xmlProps`, so `isUnread` stays true there. */
  const [read, setRead] = useState<DocumentFileEntry>();
  // A counter and not a flag, because refreshes can overlap. Two of them take it from 0 to 1, 2, 1
  // and back to 0, and `isBusy` stays true until the last one ends.
  const [jobs, setJobs] = useState(0);

  // An effect event sees the current file and route without being a dependency, so the two effects
  // below run only for what they list. When a file is first shown both of them call this, and XML
  // is read only in the call with `false`, so it is read once.
  const look = useEffectEvent((isJustShown: boolean) => {
    dispatch(checkWhenNeeded(route, file, isJustShown));
    if (isUnread && !isJustShown) {
      // Stores the file for which the reading was started. If another file is selected meanwhile,
      // the late answer does not mark that one as read.
      void dispatch(loadMchdProps(route, file)).then(() => setRead(file));
    }
  });
  useEffect(() => look(true), [file.id]);
  // Also runs when the same file arrives as a new object, for example with changed properties.
  // Then the effect above stays quiet, because the id is the same.
  useEffect(() => look(false), [file]);

  // Works even if a result already exists. XML files are read again as powers of attorney, and the
  // signatures of all other files are checked.
  const refresh = async (): Promise<void> => {
    setJobs((count) => count + 1);
    const isXml = isXmlExtension(file.extname);
    await (isXml
      ? dispatch(loadMchdProps(route, file))
      : dispatch(checkSignatures(route, [file], { isAsked: true })));
    setJobs((count) => count - 1);
  };
  // Signed XML files never show the skeleton, because their signature report does not depend on
  // `xmlProps`.
  return {
    isReading: isUnread && !isSigned(file) && read !== file,
    isBusy: jobs > 0,
    refresh: () => void refresh(),
  };
}
