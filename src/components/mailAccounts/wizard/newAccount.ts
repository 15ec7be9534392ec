/*
 * Builds the complete record of a new mail account from its connection and two choices of the
 * user, with fixed defaults for all other settings.
 */
import { DEFAULT_SIGN_HTML } from '../../../constants/mailFooters';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailAccountRecord } from '../../../types/mailAccount';

/**
 * What the wizard decides. `eraseMailFromServer` ends up in the safety settings and `hideReports`
 * in the common ones.
 */
interface NewAccount {
  readonly connection: MailAccountRecord['mailAccountConnectionParams'];
  readonly eraseMailFromServer: boolean;
  readonly hideReports: boolean;
}

/**
 * Each call creates a new signature id, so two calls with the same input give different records.
 * `satisfies Required` makes a forgotten setting a type error, even if the setting is optional in
 * the record.
 */
export const newAccount = ({
  connection,
  eraseMailFromServer,
  hideReports,
}: NewAccount): MailAccountRecord => ({
  mailAccountConnectionParams: connection,
  mailAccountSafetyParams: {
    emailMatchingForYours: false,
    emailMatchingForIncoming: false,
    certificate: {},
    addSignInfoToLetters: false,
    inDecryptedForm: false,
    inEncryptedForm: true,
    encryptOutgoingLetters: false,
    encryptOutgoingForMyself: true,
    addElectronicSign: false,
    eraseMailFromServer,
  } satisfies Required<MailAccountRecord['mailAccountSafetyParams']>,
  mailAccountCommonParams: {
    lettersGrouping: true,
    sendCancel: '5',
    imagesDisplay: false,
    newLetterNotification: false,
    markAsRead: true,
    noticeDelivery: false,
    noticeRead: false,
    hideReports,
    sendNoticeRead: 'request',
  } satisfies Required<MailAccountRecord['mailAccountCommonParams']>,
  mailAccountSignParams: [
    { id: uuidv4(), name: 'Подпись', signTextHtml: DEFAULT_SIGN_HTML, default: true, addBeforeText: false },
  ],
  mailProcessingRules: [],
});
