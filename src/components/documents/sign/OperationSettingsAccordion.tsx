/*
 * Places the signing and encryption editors in one wrapping row and the time stamp form in a
 * second row below. The operations of the current tab select the editors, its stored settings fill
 * them, and edits return to the store under the same index. The additional `div` around each
 * editor is part of the layout: it is the container whose width the editor's styles can query, so
 * removing one would change both the columns and those queries. The `services` class gives the
 * lower row a second container name, which the wide layout from 1100px relies on.
 */
import { styled } from '@mui/material/styles';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { openStampSettings } from '../../../store/documents/stamp/openStampSettings';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectFixedSettings } from '../../../store/webApi/commandTabs';
import type { ProcessSettings } from '../../../types/documents';
import { EncryptionParamsEditor } from '../../signProfiles/EncryptionParamsEditor';
import { SignParamsEditor } from '../../signProfiles/SignParamsEditor';
import { needsTimestamp } from '../../signProfiles/timestampErrors';
import { TimestampSettingsForm } from '../../signProfiles/TimestampSettingsForm';
import { useTabRoute } from '../../shell/tabPlace';

/** Signing and encryption are side by side, time stamp services in a row below, so that the list of files stays in view. */
const Sections = styled('div')(({ theme: { look, palette, typography } }) => ({
  backgroundColor: palette.background.paper,
  '& > *': {
    display: 'flex',
    flexWrap: 'wrap',
    columnGap: 32,
    padding: `4px 24px 8px ${look.size.textStart}px`,
    borderBottom: `1px solid ${look.line.soft}`,
  },
  // Each group of settings is a container, so that its layout depends on its own width.
  '& > * > *': {
    container: 'form / inline-size',
    flex: '0 1 640px',
    '& + *': { flex: '1 1 440px', maxWidth: 640 },
  },
  '&& h2': { ...typography.subtitle2, margin: '8px 0', color: palette.text.primary },
  '& > .services > *': { containerName: 'form services', flex: 1, maxWidth: 'none' },
  '@container services (min-width: 1100px)': {
    '& .services section': { gridTemplateColumns: 'auto minmax(0, 1fr)', columnGap: 24 },
    '& .services .fields': { maxWidth: 1140 },
  },
}));

/** Settings for signing and encryption. They are copied from the profile and apply only to this tab. */
export function OperationSettingsAccordion() {
  // Used for plain actions and for `openStampSettings` alike; the component itself keeps no state.
  const dispatch = useAppDispatch();
  // The key for all that is read and written here. Settings, operations and locks must use the
  // same one, or an edit would land in another tab than the one shown.
  const index = useTabRoute();
  // A tab without an entry yields an empty object, so the editors receive undefined values instead
  // of failing. The fallback stays outside the selector, where a new object does not count as a
  // changed result.
  const settings = useAppSelector(({ documents }) => documents.processProps[index]) ?? {};
  // Signing and encryption are independent: both, one or neither may be on. With neither, the
  // upper row is still rendered, but without editors.
  const operations = useAppSelector(({ documents }) => documents.processOperations[index]);
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  // Settings that the user may not change in this tab. They only disable controls; the values on
  // display come from `settings`. For time stamps, a fixed stamp on either the signature or the
  // data disables the whole form.
  const fixed = useAppSelector((state) => selectFixedSettings(state, index));
  // Passes on a partial change, so an editor reports only what the user touched: `change({
  // fileEncoding: value })` dispatches `{ index, fileEncoding: value }`. Separate archives and the
  // deletion of source files do not go through here: their actions take just the index, without a
  // new value.
  const change = (changes: ProcessSettings): void => {
    dispatch(documentsActions.changeProcessSettings({ index, ...changes }));
  };
  const { signatureStandard } = settings;
  // Two ways lead to the form: the standard needs a time stamp, or the platform is `win32` and the
  // standard is not CAdES-BES. An undefined standard on `win32` therefore shows it, while on other
  // platforms the first test alone counts.
  const hasServices =
    needsTimestamp(signatureStandard) || (platform === 'win32' && signatureStandard !== 'CAdES-BES');

  // The time stamp form is outside the first `div`, so it takes a full row even if there is space
  // beside the editors. It follows signing, not encryption.
  return (
    <Sections>
      <div>
        {operations?.sign && (
          <div>
            <SignParamsEditor
              signatureStandard={signatureStandard}
              signatureEncoding={settings.signatureEncoding}
              signType={settings.signType}
              signatureExtension={settings.signatureExtension}
              separateArchivesForSignResults={settings.separateArchivesForSignResults}
              isAddStampToPdf={settings.isAddStampToPdf}
              disabledSignStandard={Boolean(fixed.signatureStandard)}
              disabledSignatureEncoding={Boolean(fixed.signatureEncoding)}
              disabledSignType={Boolean(fixed.signType)}
              disabledSignatureExtension={Boolean(fixed.signatureExtension)}
              handleChangeSignStandard={(value) => change({ signatureStandard: value })}
              handleChangeSignEncoding={(value) => change({ signatureEncoding: value })}
              handleChangeSignType={(value) => change({ signType: value })}
              handleChangeSignExtension={(value) => change({ signatureExtension: value })}
              handleSeparateArchivesForSignResultsChange={() =>
                dispatch(documentsActions.changeSeparateArchivesForSignResults(index))
              }
              handleAddStampToPdf={() => change({ isAddStampToPdf: !settings.isAddStampToPdf })}
              openStampSettings={() => dispatch(openStampSettings(index))}
            />
          </div>
        )}
        {operations?.encrypt && (
          <div>
            <EncryptionParamsEditor
              encryptionAlgorithm={settings.encryptionAlgorithm}
              fileEncoding={settings.fileEncoding}
              deleteSourceFiles={settings.deleteSourceFiles}
              disabledEncryptionAlgorithm={Boolean(fixed.encryptionAlgorithm)}
              disabledFileEncoding={Boolean(fixed.fileEncoding)}
              handleChangeEncryptionAlgorithm={(value) => change({ encryptionAlgorithm: value })}
              handleChangeFileEncoding={(value) => change({ fileEncoding: value })}
              handleChangeSourceFileDeleting={() =>
                dispatch(documentsActions.changeSourceFileDeleting(index))
              }
            />
          </div>
        )}
      </div>
      {operations?.sign && hasServices && (
        <div className="services">
          <div>
            <TimestampSettingsForm
              signatureStandard={signatureStandard}
              settings={settings.settingsCAdES}
              disabled={fixed.settingsCMS?.timestampOnSign || fixed.settingsCMS?.timestampOnData}
              saveSettings={(settingsCAdES) => change({ settingsCAdES })}
              processProps={settings}
            />
          </div>
        </div>
      )}
    </Sections>
  );
}
