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

/** What the system and the database complain of, by their codes or in the words that they always use. */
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
  // Of drives that a program of their own connects, as some memory sticks and folders of other computers.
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

/** A sentence, which may begin with the name of a server: "ldap.office.ru не отвечает". */
const SENTENCE = /^([А-ЯЁ]|[\w.:[\]-]+ [а-яё])/;
/** What a web service has asked for, and by which step, comes before the cause. */
const OF_ORDER = /^[^\n]*:\n[\w.]+\n/;
/** Stands right before the reason why a server cannot be asked for its certificate. */
const OF_SERVER = 'CURL error:';
/** Which account could not be synchronised comes before the cause, too. */
const OF_ACCOUNT = /^.* \(email: [^\s,]*, id: \d+\) /;
/** What a sentence says after its colon: more words for the user, a number, a file. The rest is for the journal. */
const GOES_ON = /^([а-яё\d«/]|[A-Z]:[\\/])/;
const ASKS_FOR_MORE = /(отвечает|отказала)$/;
/** The number that sessions with mail servers give a failure. */
const STATUS = /\. Code( error)?(: \d+)?$/;

/**
 * The steps that a text leads through. What stands in quotes, as the subject of an answer ("Re: ..."), is one with them. Many names
 * open more of them than they close.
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
 * Why something has failed, in one sentence for the user. The title of a record says only what has; its text leads from the
 * failing function to the cause, and what is not in Russian is for the journal.
 */
export function causeInWords({ title, text = '' }: ErrorMsg): string | undefined {
  const way = text.replace(OF_ORDER, '').replace(OF_ACCOUNT, '').replace(OF_SERVER, '');
  const code = way.split(/: |\n/).find((step) => Object.hasOwn(BY_CODE, step));
  // Files with such names, as from old archives, are found by no name that can be read of them.
  if (code === 'ENOENT' && text.includes('\ufffd')) return MISNAMED;
  if (code) return BY_CODE[code];
  const steps = stepsOf(way);
  const sentences = steps.flatMap((step, index) => (SENTENCE.test(step) ? [index] : []));
  // Some records say once more in a line what has failed before they say why.
  const first =
    sentences.find((index) => !/^(Не удалось|Ошибка) .*$/.test(steps[index]!)) ?? sentences.at(-1);
  if (first === undefined) return title;
  let end = first + 1;
  while (end < steps.length && (GOES_ON.test(steps[end]!) || ASKS_FOR_MORE.test(steps[end - 1]!))) end++;
  return steps.slice(first, end).join(': ').replace(STATUS, '');
}

const OF_THIS_COMPUTER: ReadonlySet<string> = new Set(Object.values(BY_CODE));

/** Whether a cause lies on this computer, as a full disk does. */
export const isOfThisComputer = (cause: string): boolean => OF_THIS_COMPUTER.has(cause);

/** Nothing more can be stored until the user makes room. */
export const isDiskFull = (error: ErrorMsg): boolean => causeInWords(error) === NO_SPACE;
