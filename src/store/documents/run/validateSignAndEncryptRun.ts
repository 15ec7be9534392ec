import { PROVIDER_MISSING } from '../../../constants/providerMissing';
import { isNotRSA } from '../../../shared/certificates/certificateNames';
import { someNames } from '../../../shared/text/someNames';
import type { TimestampSettings } from '../../../types/processing';
import type { UserState } from '../../user/userState';
import type { RunSnapshot } from './run';

/** What a run depends on besides its snapshot. */
export interface RunEnvironment {
  readonly providerInfo: UserState['aboutInfo']['providerInfo'];
  readonly platform: string;
  /** The folder for the results is not there. */
  readonly isFolderMissing: boolean;
  /** Some added files are still being read, and the run would leave them out. */
  readonly areFilesToCome: boolean;
}

/** A condition that keeps a run from starting, and the message that the user gets. */
type Check = readonly [isWrong: unknown, title: string];

/** Login and password are optional, but one without the other is a mistake. */
const withProxy = (settings: TimestampSettings = {}): readonly Check[] => [
  [settings.useProxy && !settings.proxyAdress, 'Укажите адрес прокси сервера'],
  [settings.useProxy && !settings.proxyPort, 'Укажите порт прокси сервера'],
  [
    settings.useProxy && !settings.proxyLogin && settings.proxyPassword,
    'Укажите логин для подлючения к прокси серверу',
  ],
  [
    settings.useProxy && settings.proxyLogin && !settings.proxyPassword,
    'Укажите пароль для подлючения к прокси серверу',
  ],
];

const NO_SIGNER = 'Выберите сертификат подписи';
const NO_RECIPIENT = 'Для шифрования выберите хотя бы один сертификат получателя';
const NO_FOLDER = 'Укажите папку для сохранения результата';

/** The form row to focus for each validation error. */
export const ROW_OF_ERROR: Readonly<Record<string, string>> = {
  [NO_SIGNER]: 'Подписать',
  [NO_RECIPIENT]: 'Зашифровать',
  [NO_FOLDER]: 'Сохранить в',
};

const PLAIN = 'CAdES-BES';

/** Matches absolute paths. Relative ones would depend on the folder in which the program was started. */
const FULL_PATH = /^([a-z]:)?[\\/]/i;

function ofStampedSignature(
  { settings }: RunSnapshot,
  { providerInfo, platform }: RunEnvironment,
): readonly Check[] {
  const { signatureStandard = PLAIN, signCertificate, settingsCMS, settingsCAdES } = settings;
  const isPlain = signatureStandard === PLAIN;
  const isLongTerm = signatureStandard === 'CAdES-XLT1' || signatureStandard === 'CAdES-A';
  const services = isPlain ? settingsCMS : settingsCAdES;
  return [
    [
      !providerInfo.cadesEnabled,
      'Не установлен модуль усовершенствованной подписи (TSP или OCSP). Для создания подписи выберите стандарт CAdES-BES и отключите штампы времени',
    ],
    [
      !providerInfo.tspStatus && platform === 'linux',
      'Недоступен модуль службы штампов времени (TSP). Для создания подписи выберите стандарт CAdES-BES и отключите штампы времени',
    ],
    [
      isLongTerm && !providerInfo.ocspStatus && platform === 'linux',
      'Недоступен модуль онлайн службы (OCSP). Для создания подписи выберите стандарт CAdES-BES и отключите штампы времени',
    ],
    [
      (isLongTerm && signCertificate?.isSelfSigned) || !isNotRSA(signCertificate?.publicKeyAlgorithm),
      `Выбранный сертификат подписи "${signCertificate?.subjectFriendlyName}" не подходит для создания усовершенствованной подписи`,
    ],
    [!services?.TSP, 'Укажите адрес службы штампов времени (TSP)'],
    ...withProxy(services),
  ];
}

function ofSignature(order: RunSnapshot, place: RunEnvironment): readonly Check[] {
  const { signatureStandard = PLAIN, signCertificate, settingsCMS } = order.settings;
  const isPlain = signatureStandard === PLAIN;
  const hasStamp = isPlain
    ? settingsCMS?.timestampOnData || settingsCMS?.timestampOnSign
    : ['CAdES-T', 'CAdES-XLT1', 'CAdES-A'].includes(signatureStandard);
  return [
    [!signCertificate, NO_SIGNER],
    [
      order.isSignerMissing,
      'Сертификата подписи нет в хранилище. Импортируйте его в раздел «Личные сертификаты»',
    ],
    ...(hasStamp ? ofStampedSignature(order, place) : []),
  ];
}

function ofEncryption({ recipients = [], missing = [], unreachable = [] }: RunSnapshot): readonly Check[] {
  const [names, owners] = [unreachable, missing].map((list) => someNames(list.map((name) => `«${name}»`)));
  const unfit = recipients.find(({ isNotForEncryption }) => isNotForEncryption);
  return [
    [
      names,
      `Нет сертификата для шифрования: ${names}. Обновите контакты в адресной книге или уберите их из получателей`,
    ],
    [
      owners,
      `В хранилище нет сертификатов получателей: ${owners}. Импортируйте их в раздел «Других пользователей» или уберите из получателей`,
    ],
    [recipients.length === 0, NO_RECIPIENT],
    [
      recipients.some(({ publicKeyAlgorithm }) => !isNotRSA(publicKeyAlgorithm)),
      'Выберите сертификаты для шифрования только с алгоритмом открытого ключа ГОСТ Р 34.10-2012',
    ],
    [
      unfit,
      `Сертификат «${unfit?.subjectFriendlyName}» не предназначен для шифрования. Выберите вместо него другой сертификат получателя`,
    ],
  ];
}

/** Returns the first problem that the user has to correct before the run can start. */
export function validateSignAndEncryptRun(order: RunSnapshot, place: RunEnvironment): string | undefined {
  const { files, operations, settings } = order;
  const { sign, encrypt, archiving } = operations;
  const checks: readonly Check[] = [
    [!place.providerInfo.isCspAvailable && !archiving, PROVIDER_MISSING],
    [place.areFilesToCome || files.some(({ path }) => !path), 'Дождитесь загрузки файлов'],
    [files.length === 0, 'Выберите хотя бы один документ'],
    [!sign && !encrypt && !archiving, 'Выберите хотя бы одну операцию'],
    [
      settings.pathToSaveFile && !FULL_PATH.test(settings.pathToSaveFile),
      'Укажите полный путь к папке для сохранения результата',
    ],
    [place.isFolderMissing, 'Папка для сохранения результатов не найдена'],
    ...(sign ? ofSignature(order, place) : []),
    ...(encrypt ? ofEncryption(order) : []),
    [
      !settings.pathToSaveFile &&
        // The archive would be saved beside its files, but these are in several folders.
        ((archiving && files.some(({ dirname }) => dirname !== files[0]?.dirname)) ||
          // Results beside temporary files would be deleted with them.
          (!settings.resultFilesCreateCopy && files.some(({ fromTmpDir }) => fromTmpDir))),
      NO_FOLDER,
    ],
  ];
  return checks.find(([isWrong]) => isWrong)?.[1];
}
