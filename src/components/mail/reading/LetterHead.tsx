import { styled } from '@mui/material/styles';
import { ChevronDown, ChevronUp, Paperclip } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { FolderFlag } from '../../../constants/mailFlags';
import { authorsOf, getEmail, exposeLookalikeDomains } from '../../../shared/mail/addresses';
import { letterTime } from '../../../shared/text/dates';
import { isPast } from '../../../shared/text/isPast';
import {
  describeInvalidSignature,
  letterVerdict,
  type LetterVerdict,
  signerInWords,
} from '../../../shared/mail/letterVerdict';
import { senderName } from '../../../shared/mail/senderName';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { selectAccountByAddress } from '../../../store/mail/accounts/mailAccountsSlice';
import { selectIsNameEnough } from '../../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailMessage } from '../../../types/mailMessage';
import { ignoreDoubleClick } from '../../common/actions/ignoreDoubleClick';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { StatusIcon } from '../../common/icons/Status';
import { LocalOnlyNote } from '../../letter/marks/LocalOnlyNote';
import { MessageSecurityBadge } from '../../letter/marks/MessageSecurityBadge';
import { ReportStatusPopover } from '../../letter/marks/ReportStatusPopover';
import { PersonAvatar } from '../list/PersonAvatar';
import { AddressPopover } from './AddressPopover';
import { allRecipients, recipientsInFull, recipientsInShort } from './people';

const Head = styled('header')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  gap: 12,
  padding: '8px 0 16px',
  '& > .texts': { flex: 1, minWidth: 0 },
  '& .line': { display: 'flex', alignItems: 'center', gap: 10, minHeight: 24 },
  '& .sender': { all: 'unset', minWidth: 0, fontWeight: 600, overflowWrap: 'anywhere', cursor: 'pointer' },
  '& .sender:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
  // Addresses are shown up to their end, because the end of a domain tells who owns it.
  '& .address': { overflowWrap: 'anywhere', color: palette.text.secondary },
  '& .signer': { color: palette.text.secondary },
  '& .warning': { display: 'flex', gap: 6, margin: '2px 0', color: look.status.warning.text },
  '& .warning.bad': { color: look.status.bad.text },
  '& .end': { display: 'flex', flexShrink: 0, marginLeft: 'auto' },
  '& .line > svg': { flexShrink: 0 },
  '& time': { marginLeft: 'auto', flexShrink: 0, color: palette.text.secondary },
  '& .recipients': { color: palette.text.secondary, minWidth: 0, overflowWrap: 'anywhere' },
  // If the recipients take several lines, the button is beside the first one.
  '& .recipients + button': { alignSelf: 'flex-start' },
  '& b': { fontWeight: 500, color: palette.text.primary },
}));

/** Number of characters that fill a line. Longer previews are cut, because the preview of a draft is its whole text. */
const ONE_LINE = 400;

const OWN = FolderFlag.FolderFlagSentMail | FolderFlag.FolderFlagDrafts;

/**
 * Returns the certificate of the signer, but only if it clearly belongs to the sender: a new contact gets it, and files for this
 * contact are encrypted with it.
 */
function ownCertificate({ isSigned, certificate }: MailMessage, { status, signer }: LetterVerdict) {
  if (!isSigned || status !== 'good' || signer || !certificate) return undefined;
  if (certificate.notAfter && isPast(certificate.notAfter)) return undefined;
  const { cosigners: _, ...own } = certificate;
  return own;
}

interface LetterHeadProps {
  readonly letter: MailMessage;
  /** A collapsed letter shows the beginning of its text instead of the recipients. */
  readonly isFolded?: boolean;
  /** Buttons for the letter. */
  readonly children?: ReactNode;
}

/** Sender, recipients and date of a letter, and how it is protected. */
export function LetterHead({ letter, isFolded, children }: LetterHeadProps) {
  const { profileId, Folder_ID, From, Date, preview, containFiles } = letter;
  const { enableDeliveryReport, enableReadReport } = letter;
  const folder = useAppSelector(({ messages }) =>
    messages.folders[profileId]?.find(({ id }) => id === Folder_ID),
  );
  const isOwn = ((folder?.flags ?? 0) & OWN) !== 0;
  const mailAccounts = useAppSelector((state) => state.mailAccounts);
  const isUser = (address: string): boolean =>
    !isOwn && selectAccountByAddress({ mailAccounts }, address) !== undefined;
  const [isWhole, setIsWhole] = useState(false);
  const [isCardShown, setIsCardShown] = useState(false);
  const name = senderName(From);
  // If the letter has several authors, the avatar and the address card are those of the first one.
  const [author = ''] = authorsOf(From);
  const email = getEmail(author);
  // Addresses of authors whose names are not enough: anyone can write the name of a contact before their own address.
  const addresses = useAppSelector((state) =>
    authorsOf(From)
      .filter((one) => !isOwn && !selectIsNameEnough(state, one))
      .map((one) => exposeLookalikeDomains(getEmail(one)))
      .filter((address) => !name.includes(address))
      .join(', '),
  );
  const verdict = letterVerdict(letter, useAppSelector(selectIsProviderMissing));
  const signer = letter.isSigned && signerInWords(verdict);
  // An encrypted letter (`isDecrypted`) must be decrypted (`decryptStatus`) before anything can be said about its signature.
  const isBad = verdict.status === 'bad' && (!letter.isDecrypted || letter.decryptStatus);
  const warning = letter.isSigned && (isBad ? describeInvalidSignature(verdict) : verdict.warning);
  return (
    <Head>
      <PersonAvatar name={name} email={email} entry={author} size={40} />
      <div className="texts">
        <div className="line">
          <AddressPopover
            {...{ name: senderName(author), email }}
            certificate={ownCertificate(letter, verdict)}
            isShown={isCardShown}
            show={setIsCardShown}
          >
            <button className="sender" type="button" data-tip="" onClick={() => setIsCardShown(true)}>
              {name.includes('@') ? name : <EllipsisText>{name}</EllipsisText>}
            </button>
          </AddressPopover>
          <time>{letterTime(Date)}</time>
          {letter.localMessage && !letter.isUnfiled && <LocalOnlyNote letter={letter} />}
          <MessageSecurityBadge letter={letter} />
          {isOwn && (enableDeliveryReport || enableReadReport) && <ReportStatusPopover letter={letter} />}
        </div>
        {addresses && <div className="address">{addresses}</div>}
        {signer && <EllipsisText className="signer">{signer}</EllipsisText>}
        {warning && (
          <p className={`warning ${verdict.status}`}>
            <StatusIcon status={verdict.status} />
            {warning}
          </p>
        )}
        {isFolded ? (
          <div className="line">
            <EllipsisText className="recipients">
              {showDirectionMarks(preview.slice(0, ONE_LINE))}
            </EllipsisText>
            {containFiles > 0 && <Paperclip size={16} aria-label="С вложением" />}
            <span className="end">{children}</span>
          </div>
        ) : (
          <div className="line">
            <span className="recipients">
              {isWhole
                ? recipientsInFull(letter, isUser).map(([kind, list], place) => (
                    <span key={kind}>
                      {place > 0 && ', '}
                      <b>{kind}:</b> {list}
                    </span>
                  ))
                : `Кому: ${recipientsInShort(letter, isUser)}`}
            </span>
            {allRecipients(letter).length > 1 && (
              <AppIconButton
                small
                title={isWhole ? 'Скрыть' : 'Еще'}
                icon={isWhole ? <ChevronUp size={16} /> : <ChevronDown size={16} />}
                clickAction={() => setIsWhole(!isWhole)}
              />
            )}
            {children && (
              <span className="end" {...ignoreDoubleClick}>
                {children}
              </span>
            )}
          </div>
        )}
      </div>
    </Head>
  );
}
