/*
 * Connects the settings stored for the current tab to the editors for signing, time stamps and
 * encryption. The operations switched on in the tab decide which editors appear. Values flow down
 * from the store, and each edit goes back as an action that carries the tab's index, so the
 * component holds no state of its own. Settings found in `fixed` lock their controls, while the
 * displayed value still comes from the tab.
 */
import { styled } from '@mui/material/styles';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { openStampSettings } from '../../../store/documents/stamp/openStampSettings';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectFixedSettings } from '../../../store/webApi/commandTabs';
import type { ProcessSettings } from '../../../types/documents';
import { EncryptionParamsEditor } from '../../signProfiles/EncryptionParamsEditor';
import { SignParamsEditor } from '../../signProfiles/SignParamsEditor';
import { needsStamp } from '../../signProfiles/timestampErrors';
import { TimestampSettingsForm } from '../../signProfiles/TimestampSettingsForm';
import { useTabRoute } from '../../shell/tabPlace';

/**
 * Declares a size container named `form`, so that the styles of the editors can depend on the
 * width of this block instead of the window. Padding and border go to the direct children, which
 * gives each editor its own separated section.
 */
const Sections = styled('div')(({ theme: { look, palette } }) => ({
  containerName: 'form',
  containerType: 'inline-size',
  backgroundColor: palette.background.paper,
  '& > *': { padding: `8px 24px 12px ${look.size.textStart}px`, borderBottom: `1px solid ${look.line.soft}` },
}));

/** How the files are signed and encrypted: a copy of the profile's settings that holds for this tab alone. */
export function OperationSettings() {
  const dispatch = useAppDispatch();
  const index = useTabRoute();
  // The empty object is supplied outside the selector. Created inside, it would be a new result on
  // each call and cause needless renders.
  const settings = useAppSelector(({ documents }) => documents.processProps[index]) ?? {};
  // May be undefined for a tab without an entry; then no editor is rendered.
  const operations = useAppSelector(({ documents }) => documents.processOperations[index]);
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  // Only whether a value is present matters for most controls: `Boolean` turns any non-empty value
  // into a lock.
  const fixed = useAppSelector((state) => selectFixedSettings(state, index));
  // Sends just the changed keys next to the index: `change({ signType: value })` dispatches `{
  // index, signType: value }`. Handlers therefore need not repeat the other settings.
  const change = (changes: ProcessSettings): void => {
    dispatch(documentsActions.changeProcessSettings({ index, ...changes }));
  };
  const { signatureStandard } = settings;
  // On `win32` the form appears for each standard except CAdES-BES, even while the standard is
  // still undefined. On other platforms `needsStamp` alone decides. For CAdES-BES the second half
  // is false everywhere, so again only `needsStamp` can show the form.
  const hasServices =
    needsStamp(signatureStandard) || (platform === 'win32' && signatureStandard !== 'CAdES-BES');

  // The time stamp form needs both conditions, because services matter only when something is
  // signed. With encryption alone, only the last editor is shown.
  return (
    <Sections>
      {operations?.sign && (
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
      )}
      {operations?.sign && hasServices && (
        <TimestampSettingsForm
          signatureStandard={signatureStandard}
          settings={settings.settingsCAdES}
          disabled={fixed.settingsCMS?.timestampOnSign || fixed.settingsCMS?.timestampOnData}
          saveSettings={(settingsCAdES) => change({ settingsCAdES })}
          processProps={settings}
        />
      )}
      {operations?.encrypt && (
        <EncryptionParamsEditor
          encryptionAlgorithm={settings.encryptionAlgorithm}
          fileEncoding={settings.fileEncoding}
          deleteSourceFiles={settings.deleteSourceFiles}
          disabledEncryptionAlgorithm={Boolean(fixed.encryptionAlgorithm)}
          disabledFileEncoding={Boolean(fixed.fileEncoding)}
          handleChangeEncryptionAlgorithm={(value) => change({ encryptionAlgorithm: value })}
          handleChangeFileEncoding={(value) => change({ fileEncoding: value })}
          handleChangeSourceFileDeleting={() => dispatch(documentsActions.changeSourceFileDeleting(index))}
        />
      )}
    </Sections>
  );
}
