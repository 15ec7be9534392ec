import type { ErrorMsg } from '../../types/errors';

const NO_RIGHTS = 'Не хватает прав на файл или папку';
const NOT_FOUND = 'Файл или папка не найдены';
const MISNAMED = 'Имя записано в другой кодировке, переименуйте файл или папку';
const NO_SPACE = 'На диске нет места';
const BUSY = 'Файл занят другой программой';
const DISK_LOST = 'Диск отключён или неисправен, проверьте его и повторите';
const NETWORK_DISK = 'Сетевой диск не отвечает, проверьте подключение к сети и повторите';
const TOO_MANY_FILES = 'Открыто слишком много файлов, закройте ненужные вкладки и программы и повторите';
const DATABASE_BUSY = 'База данных занята другой программой, повторите через минуту';
const DATABASE_DAMAGED = 'База данных повреждена, закройте программу и верните файл базы из резервной копии';

/** Texts for the user, by error code of the system or error message of the database. */
const BY_CODE: Readonly<Record<string, string>> = {
  EACCES: NO_RIGHTS,
  EPERM: NO_RIGHTS,
  EROFS: 'На этот диск нельзя записывать',
  ENOSPC: NO_SPACE,
  EFBIG: 'Файл слишком велик для этого диска, сохраните его на другой',
  ENOENT: NOT_FOUND,
  ENOTDIR: NOT_FOUND,
  ENAMETOOLONG: 'Слишком длинное имя файла, сократите его и повторите',
  EINVAL: 'Диск не принимает такой файл, переименуйте его или выберите другой диск',
  EBUSY: BUSY,
  ETXTBSY: BUSY,
  EIO: DISK_LOST,
  ENODEV: DISK_LOST,
  ENXIO: DISK_LOST,
  // Errors of drives that a separate program mounts, such as some USB sticks and network folders.
  ENOTCONN: DISK_LOST,
  ECONNABORTED: DISK_LOST,
  EHOSTDOWN: NETWORK_DISK,
  EHOSTUNREACH: NETWORK_DISK,
  ENETUNREACH: NETWORK_DISK,
  ETIMEDOUT: NETWORK_DISK,
  EMFILE: TOO_MANY_FILES,
  ENFILE: TOO_MANY_FILES,
  UNKNOWN: 'Диск или папка недоступны, проверьте их и повторите',
  // Node.js has no names for ESTALE, EDQUOT, EUCLEAN and ENOMEDIUM of Linux.
  'Unknown system error -116': 'Папка на сетевом диске изменилась, откройте её заново и повторите',
  'Unknown system error -122': NO_SPACE,
  'Unknown system error -117': DISK_LOST,
  'Unknown system error -123': DISK_LOST,
  'database or disk is full': NO_SPACE,
  'disk I/O error': DISK_LOST,
  'database is locked': DATABASE_BUSY,
  'database table is locked': DATABASE_BUSY,
  'database disk image is malformed': DATABASE_DAMAGED,
  'file is not a database': DATABASE_DAMAGED,
  'attempt to write a readonly database':
    'В базу данных нельзя записывать, проверьте права на папку с данными',
  'unable to open database file': 'База данных не открывается, проверьте права на папку с данными',
};

/** Start of a sentence for the user. It may begin with the name of a server: "ldap.office.ru не отвечает". */
const SENTENCE = /^([А-ЯЁ]|[\w.:[\]-]+ [а-яё])/;
/** Start of an error of a web service command: a title, and the failed step in a line of its own. */
const COMMAND_PREFIX = /^[^\n]*:\n[\w.]+\n/;
/** Precedes the cause if the certificate of a server cannot be read: "CURL error:office.ru:8443 не отвечает". */
const SERVER_PREFIX = 'CURL error:';
/** Start of an error of a sync: title and account. */
const ACCOUNT_PREFIX = /^.* \(email: [^\s,]*, id: \d+\) /;
/**
 * Error texts consist of parts with colons between them. A part belongs to the sentence before it if it begins with a Russian
 * word in lower case, a number, a quote or a path: "Нет прав на папку: /mnt/архив". Any other part is only for the journal,
 * unless the sentence matches `ASKS_FOR_MORE`.
 */
const CONTINUATION = /^([а-яё\d«/]|[A-Z]:[\\/])/;
const ASKS_FOR_MORE = /(отвечает|отказала|не принял ответ)$/;
/** Error number at the end of mail errors: ". Code error: 5". */
const STATUS = /\. Code( error)?(: \d+)?$/;

/**
 * Splits an error text at its colons, but not within quotes, as in «Re: ...». An opening quote without a closing one after it
 * does not count, because names may contain such quotes.
 */
function stepsOf(text: string): string[] {
  const steps: string[] = [];
  const parts = text.split(': ');
  let quotes = 0;
  for (const [place, part] of parts.entries()) {
    const isQuoted = quotes > 0 && parts.slice(place).some((one) => one.includes('»'));
    if (isQuoted) steps.push(`${steps.pop()}: ${part}`);
    else steps.push(part);
    quotes += part.split('«').length - part.split('»').length;
  }
  return steps;
}

/**
 * Returns why something has failed, as one sentence for the user. The title of a record only says what has failed. Its text lists
 * the failed functions and then the cause; parts that are not in Russian are for the journal.
 */
export function causeInWords({ title, text = '' }: ErrorMsg): string | undefined {
  const way = text.replace(COMMAND_PREFIX, '').replace(ACCOUNT_PREFIX, '').replace(SERVER_PREFIX, '');
  const code = way.split(/: |\n/).find((step) => Object.hasOwn(BY_CODE, step));
  // A file name in another encoding, as from old archives. Decoding has replaced some of its characters, so the file is not
  // found.
  if (code === 'ENOENT' && text.includes('\ufffd')) return MISNAMED;
  if (code) return BY_CODE[code];
  const steps = stepsOf(way);
  const sentences = steps.flatMap((step, index) => (SENTENCE.test(step) ? [index] : []));
  // Skip sentences that only repeat what has failed.
  const first =
    sentences.find((index) => !/^(Не удалось|Ошибка) .*$/.test(steps[index]!)) ?? sentences.at(-1);
  if (first === undefined) return title;
  let end = first + 1;
  while (end < steps.length && (CONTINUATION.test(steps[end]!) || ASKS_FOR_MORE.test(steps[end - 1]!))) end++;
  return steps.slice(first, end).join(': ').replace(STATUS, '');
}

const OF_THIS_COMPUTER: ReadonlySet<string> = new Set(Object.values(BY_CODE));

/** Whether a text from `causeInWords` describes a problem of this computer, such as a full disk. */
export const isLocalCause = (cause: string): boolean => OF_THIS_COMPUTER.has(cause);

export const isDiskFull = (error: ErrorMsg): boolean => causeInWords(error) === NO_SPACE;
