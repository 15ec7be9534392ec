/*
 * Derives from the letter's flags whether to start a check, show a loading overlay, show a
 * placeholder or show the content. Two effects dispatch the work, and the component reads nothing
 * back from them: results arrive as a changed letter prop, which moves it to the next state.
 */
import { useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { followMailLink } from '../../../store/mail/drafts/beginLetter';
import { loadAttachments } from '../../../store/mail/letters/loadAttachments';
import { needsCheck, verifyOrDecryptMessage } from '../../../store/mail/letters/verifyOrDecryptMessage';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailMessage } from '../../../types/mailMessage';
import { LoadingOverlay } from '../../common/dialogs/LoadingOverlay';
import { LetterFrame } from '../../letter/LetterFrame';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { MessageAttachmentsPanel } from './MessageAttachmentsPanel';
import { ReadConfirmationBanner } from './ReadConfirmationBanner';

interface LetterBodyProps {
  readonly letter: MailMessage;
  /** A collapsed letter shows only its attachments. */
  readonly isFolded?: boolean;
}

/** Attachments and text of a letter. Its signature is checked and its text decrypted when it is shown for the first time. */
export function LetterBody({ letter, isFolded }: LetterBodyProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { id, content, containFiles, isDecrypted, decryptStatus, reDecrypted, isBeingChecked } = letter;
  // Turns false while a check runs. If needsCheck still holds afterwards, it turns true again and
  // the effect below starts another check.
  const isToCheck = !isFolded && !isProviderMissing && !isBeingChecked && needsCheck(letter);
  // Already true in the first render of an expanded encrypted letter, before the check starts, so
  // the overlay appears instead of undecrypted content. A collapsed letter counts as opening only
  // while a check runs. Once reDecrypted is set and no check runs, this is false even without a
  // decryptStatus.
  const isOpening =
    isDecrypted && !decryptStatus && (isBeingChecked || !(reDecrypted || isFolded)) && !isProviderMissing;

  // An effect event sees the latest route and letter without being a dependency. With letter as a
  // dependency, each new letter object would load the attachments again.
  const load = useEffectEvent(() => void dispatch(loadAttachments(route, letter)));
  useEffect(() => {
    // Waits for decryption: when isOpening turns false, the effect runs again and loads. Collapsed
    // letters load too, since they show their attachments.
    if (containFiles > 0 && !isOpening) load();
  }, [id, containFiles, isOpening]);
  const check = useEffectEvent(() => void dispatch(verifyOrDecryptMessage(route, letter)));
  // A layout effect, so that the outdated result of an earlier check is never visible.
  useLayoutEffect(() => {
    if (isToCheck) check();
  }, [id, isToCheck]);

  // Cannot be true together with isOpening, which needs the provider, so the placeholder and the
  // overlay exclude each other.
  const isLocked = isDecrypted && isProviderMissing;
  return (
    <>
      {!isLocked && !isOpening && <MessageAttachmentsPanel letter={letter} />}
      {!isFolded && (
        <div style={{ position: 'relative', minHeight: isOpening ? 120 : undefined }}>
          <ReadConfirmationBanner letter={letter} />
          {isOpening && <LoadingOverlay />}
          {isLocked && <EmptyTabPlaceholder tab="encryptedLetter" />}
          {!isLocked && !isOpening && (
            <LetterFrame
              title="Текст письма"
              html={content ?? ''}
              previewId={id}
              onMailto={(link) => dispatch(followMailLink(route, link))}
            />
          )}
        </div>
      )}
    </>
  );
}
