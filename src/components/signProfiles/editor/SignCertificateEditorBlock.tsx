/*
 * Connects the signing part of the profile draft to its form sections: certificate with power of
 * attorney, signature settings, and time stamps. Values are read from the draft, and edits are
 * dispatched with the profile's index. The certificate, the power of attorney and the stamp
 * settings are opened by dispatching, so their results do not return to the callbacks here. Time
 * stamps are stored in two separate sets, and the signature standard decides which one is edited.
 */
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { openStampSettings } from '../../../store/documents/stamp/openStampSettings';
import { signProfilesActions } from '../../../store/signProfiles/signProfilesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { FileTypeIcon } from '../../common/icons/FileTypeIcon';
import { LinkButton } from '../../common/actions/LinkButton';
import { useTabRoute } from '../../shell/tabPlace';
import { ItemLine } from '../ItemLine';
import { EditAndRemove, SignCertificateEditCard } from '../SignCertificateEditCard';
import { SignParamsEditor } from '../SignParamsEditor';
import { hasTimestamp, needsTimestamp } from '../timestampErrors';
import { TimestampSettingsForm } from '../TimestampSettingsForm';
import { useProfileDraft } from './useProfileDraft';

const {
  changeCertificateSignInProfile,
  changeProfileAddStampToPdf,
  changeProfileSeparateArchivesForSignResults,
  changeSignatureEncoding,
  changeSignatureExtension,
  changeSignatureStandard,
  changeSignType,
  saveMCHDSignsToSettingsDraft,
  saveMCHDToSettingsDraft,
  saveSettingsCAdES,
  saveSettingsCMS,
} = signProfilesActions;

/** Form sections for the signer's certificate and the signature settings of a profile. */
export function SignCertificateEditorBlock() {
  const dispatch = useAppDispatch();
  // Tells openStampSettings which tab it was called from.
  const route = useTabRoute();
  const { index, draft } = useProfileDraft();
  // hadStamps below looks at the profile in settingsProfile, not at this draft. Otherwise the time
  // stamp form could vanish the moment the user switches off the last stamp, with no way to switch
  // it on again. An index without a stored profile simply yields undefined settings.
  const { selectedCertificateOfSign: certificate, signatureStandard, settingsCMS, settingsCAdES } = draft;
  // Only imported profiles have time stamps with CAdES-BES. For these, the form is shown, so that the user can switch the time
  // stamps off.
  const hadStamps = useAppSelector(({ settings }) =>
    hasTimestamp(undefined, settings.settingsProfile[index]?.settingsCMS),
  );

  // Hands the current certificate to the panel as a list of one, or an empty list if there is none
  // with an id. This is the same test the card uses to decide whether a certificate is chosen.
  const chooseCertificate = (): void => {
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат подписи',
        typeCertificates: ['MY'],
        addCert: certificate?.id ? [certificate] : [],
        typeOperation: 'sign',
      }),
    );
  };
  // The void operator drops the result of dispatch. The same function serves for adding and for
  // editing.
  const openAttorney = (): void => void dispatch(documentsActions.setShowMCHDPanel());

  // If the standard needs a time stamp, the last section reads settingsCAdES and saves with
  // saveSettingsCAdES; otherwise it uses settingsCMS and saveSettingsCMS. Keep each pair together,
  // or edits would land in the set that is not displayed. The second form appears if the stored
  // profile had stamps or the draft has them now. Neither form gets processProps, so missing proxy
  // data is not demanded in the profile editor.
  return (
    <>
      <SignCertificateEditCard
        signCertificate={certificate}
        openChangeCertificate={chooseCertificate}
        removeSignCert={() => dispatch(changeCertificateSignInProfile({ key: index, remove: true }))}
      >
        {draft.MCHD ? (
          <ItemLine>
            <FileTypeIcon isMCHD />
            <div className="texts">
              <EllipsisFileName name={draft.MCHD.name} />
            </div>
            <EditAndRemove
              edit={openAttorney}
              remove={() => {
                // Sent with the index alone, so there is no new document to store.
                dispatch(saveMCHDToSettingsDraft({ index }));
                // The signs are saved by an action of their own, so removing the power of attorney
                // takes both dispatches; with just the first, the draft's signs would not be
                // addressed.
                dispatch(saveMCHDSignsToSettingsDraft({ index }));
              }}
            />
          </ItemLine>
        ) : (
          <LinkButton onClick={openAttorney} sx={{ display: 'block', minHeight: 32 }}>
            Добавить доверенность
          </LinkButton>
        )}
      </SignCertificateEditCard>
      <SignParamsEditor
        signatureStandard={signatureStandard}
        signatureEncoding={draft.signatureEncoding}
        signType={draft.signType}
        signatureExtension={draft.signatureExtension}
        separateArchivesForSignResults={draft.separateArchivesForSignResults}
        isAddStampToPdf={draft.isAddStampToPdf}
        handleChangeSignStandard={(value) =>
          dispatch(changeSignatureStandard({ index, signatureStandard: value }))
        }
        handleChangeSignEncoding={(signatureEncoding) =>
          dispatch(changeSignatureEncoding({ index, signatureEncoding }))
        }
        handleChangeSignType={(signType) => dispatch(changeSignType({ index, signType }))}
        handleChangeSignExtension={(signatureExtension) =>
          dispatch(changeSignatureExtension({ index, signatureExtension }))
        }
        handleSeparateArchivesForSignResultsChange={() =>
          dispatch(changeProfileSeparateArchivesForSignResults(index))
        }
        handleAddStampToPdf={() => dispatch(changeProfileAddStampToPdf(index))}
        openStampSettings={() => dispatch(openStampSettings(route))}
      />
      {needsTimestamp(signatureStandard) ? (
        <TimestampSettingsForm
          signatureStandard={signatureStandard}
          settings={settingsCAdES}
          saveSettings={(settings) => dispatch(saveSettingsCAdES({ index, settings }))}
        />
      ) : (
        (hadStamps || hasTimestamp(signatureStandard, settingsCMS)) && (
          <TimestampSettingsForm
            signatureStandard={signatureStandard}
            settings={settingsCMS}
            saveSettings={(settings) => dispatch(saveSettingsCMS({ index, settings }))}
          />
        )
      )}
    </>
  );
}
