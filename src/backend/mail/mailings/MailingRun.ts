import { basename, dirname, join } from 'node:path';
import { SECTION } from '../../../constants/sections';
import { isDiskFull } from '../../../shared/text/causeInWords';
import type { ErrorMsg } from '../../../types/errors';
import type { MailOperationResult } from '../../../types/mailResults';
import type { MailingSettings } from '../../../types/mailRules';
import type { SendError, SendObstacle } from '../../../types/messages';
import type { MailingUnderWay } from '../../database/accounts/mailingsUnderWay';
import { failure, isErrorMsg, messageOf } from '../../failure';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';
import { AutomaticSender, obstacleIn, reasonsOf } from '../sending/AutomaticSender';
import { letterWithFile } from './letterWithFile';
import { moveOrDeleteMailedFile, type FileAction } from './moveOrDeleteMailedFile';
import { isFresh, isStillThere, listFiles, filterUnchangedFiles, type WatchedFile } from './watchedFiles';

export const MAILING = { service: SECTION.mail, operation: 'Автоматическая рассылка' };

export interface MailingFailure extends ErrorMsg {
  readonly idMailing: string;
}

const activeMailings = (): MailingSettings[] => Object.values(dataBase.getActiveMailingSettings()).flat();

/** Normalizes the path of a folder, so that it equals the `dirname` of its files. */
const normalizedFolder = (folder: string): string => dirname(join(folder, 'file'));

/** Returns the watched folders, and folders with files whose mailing was interrupted. */
export const foldersToMail = (): ReadonlySet<string> =>
  new Set([
    ...dataBase.getMailingsUnderWay().map(({ path }) => dirname(path)),
    ...activeMailings().flatMap(({ foldersPaths }) =>
      foldersPaths.map(({ value }) => normalizedFolder(value)),
    ),
  ]);

/** State that the runs of all folders share. It is lost when the process ends. */
export class MailingMemory {
  /**
   * Whether a letter was sent, by Message-ID. Needed until the database has stored the result, which may fail, for example on a
   * full disk.
   */
  readonly outcomes = new Map<string, boolean>();
  /**
   * How often in a row the mail server was unreachable or has postponed a letter. The key is the file (`keyOf`). Unreachable
   * servers are also counted for the account and folder (`keyOfFolder`).
   */
  readonly delays = new Map<string, number>();
  /** Number of attempts for each file whose letter was not sent yet. */
  readonly tries = new Map<string, number>();
  /** If true, each run finishes its current file and starts no other. */
  isStopped = false;
}

/** Identifies a file. Contains the modification time, because a new file may have the same name, such as a daily report. */
const keyOf = ({ path, modified }: Pick<WatchedFile, 'path' | 'modified'>): string => `${modified} ${path}`;
const keyOfFolder = ({ path, accountId }: MailingUnderWay): string => `${accountId} ${dirname(path)}`;

/** Delays are reported only the second time, because servers with greylisting always delay the first attempt. */
const DELAYS_UNTIL_TOLD = 2;

/**
 * Sends the files of one watched folder, for all mailings that watch it. Failures are reported at once. They stop the other files
 * only if these would fail too, for example on a full disk.
 */
export class MailingRun {
  readonly results: MailOperationResult[] = [];
  /** `settle` waits long enough for other programs to finish writing new files. */
  constructor(
    private readonly folder: string,
    private readonly sender: AutomaticSender,
    private readonly settle: () => Promise<unknown>,
    private readonly memory: MailingMemory,
    private readonly tellFailure: (record: MailingFailure) => void,
  ) {}

  async run(): Promise<void> {
    if (await dataBase.isWatchedDriveDisconnected(this.folder).catch(() => false)) return;
    await this.attempt('0', () => this.finishInterrupted());
    await this.attempt('0', async () => {
      let first: MailingSettings | undefined;
      for (const [accountId, mailings] of Object.entries(dataBase.getActiveMailingSettings()))
        for (const mailing of mailings.filter((one) => this.isWatchedBy(one))) {
          if (first) this.tellOfRival(mailing, first);
          first ??= mailing;
          await this.attempt(mailing.id, () => this.mailFiles(Number(accountId), mailing.id));
        }
    });
  }

  /**
   * Warns that two mailings watch the folder. Each file is moved or deleted after it was sent, so the other mailing never sends
   * it.
   */
  private tellOfRival({ id, name }: MailingSettings, first: MailingSettings): void {
    const text = `Каждый файл из папки ${this.folder} отправляет только одна из них – "${first.name}" или "${name}". Чтобы его получали все, укажите всех получателей в одной рассылке`;
    this.fail(id, 'Папка для сканирования указана в двух рассылках', text);
  }

  private isWatchedBy({ foldersPaths }: MailingSettings): boolean {
    return foldersPaths.some(({ value }) => normalizedFolder(value) === this.folder);
  }

  private async attempt(idMailing: string, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      const text = isErrorMsg(error) ? error.text : messageOf(error);
      this.fail(idMailing, 'Ошибка автоматической отправки', text ?? '');
    }
  }

  private fail(idMailing: string, title: string, text: string): void {
    this.tellFailure({ idMailing, ...failure({ ...MAILING, title, text }) });
  }

  private async mailFiles(accountId: number, idMailing: string): Promise<void> {
    const { files, obstacles } = await listFiles(this.folder);
    for (const text of obstacles) this.fail(idMailing, 'Ошибка отправки файла', text);
    await this.mailInTurn(
      accountId,
      idMailing,
      files.filter((file) => !isFresh(file)),
    );
    const fresh = files.filter(isFresh);
    if (fresh.length === 0 || this.memory.isStopped) return;
    await this.settle();
    await this.mailInTurn(accountId, idMailing, await filterUnchangedFiles(this.folder, fresh));
  }

  private async mailInTurn(
    accountId: number,
    idMailing: string,
    files: readonly WatchedFile[],
  ): Promise<void> {
    const { tries } = this.memory;
    const triesOf = (file: WatchedFile) => tries.get(keyOf(file)) ?? 0;
    // Files with fewer attempts go first, so that a file that always fails delays the others only once.
    for (const file of files.toSorted((one, other) => triesOf(one) - triesOf(other))) {
      // If the server is unreachable, the remaining files wait for the next pass.
      if (this.memory.isStopped || this.sender.isUnreachable(accountId)) return;
      // Read the settings again: the user may have stopped the mailing or corrected its recipients.
      const mailing = dataBase.getActiveMailingSettings()[accountId]?.find(({ id }) => id === idMailing);
      if (!mailing || !this.isWatchedBy(mailing)) return;
      const { path } = file;
      if (dataBase.isfileRegisteredAsMailingFileError(path, file) || dataBase.isMailingUnderWay(path))
        continue;
      // Sending the previous files may have taken hours, so check that this one has not changed.
      if (!(await isStillThere(file))) continue;
      tries.set(keyOf(file), triesOf(file) + 1);
      await this.mailFile(accountId, mailing, file);
    }
  }

  private async mailFile(accountId: number, mailing: MailingSettings, file: WatchedFile): Promise<void> {
    const letter = letterWithFile(accountId, mailing, file);
    const underWay = { ...file, accountId, mailing, messageId: letter.message.Message_ID! };
    const notStored: unknown[] = [];
    const begin = () => {
      try {
        dataBase.beginMailing(underWay);
      } catch (error) {
        notStored.push(error);
        throw error;
      }
    };
    try {
      this.results.push(await this.sender.send(letter, begin));
      this.memory.outcomes.set(underWay.messageId, true);
    } catch (error) {
      const errors = error as readonly SendError[];
      const isSent = errors.some(({ sent }) => sent);
      // Stop this mailing, because a full disk or a database error would affect the next files too.
      const ownFailure = notStored[0] ?? (!isSent && errors.find(isDiskFull));
      if (ownFailure) throw ownFailure;
      if (!isSent && obstacleIn(errors) === 'uncertain') return this.leaveUncertain(underWay);
      this.memory.outcomes.set(underWay.messageId, isSent);
      if (!isSent) return this.leaveUnsent(underWay, errors);
      for (const { title = '', text = '' } of errors) this.fail(mailing.id, title, text);
    }
    return this.finishSent(underWay);
  }

  /**
   * If the server has refused the letter for good, moves or deletes the file as set in the mailing. Otherwise the next pass
   * retries it.
   */
  private async leaveUnsent(file: MailingUnderWay, errors: readonly SendError[]): Promise<void> {
    const { mailing, path } = file;
    const { errorFileActions: action, folderPathForErrors: folder } = mailing;
    const obstacle = obstacleIn(errors);
    const isRefused = obstacle === 'refused' || obstacle === 'tooLarge';
    if (obstacle && !isRefused && !this.isWorthTelling(file, obstacle)) return this.end(file);
    const isTaken = isRefused && (action === 'move' || action === 'delete');
    const fate = !isTaken
      ? 'Файл остаётся в папке, программа отправит его ещё раз'
      : action === 'move'
        ? `Файл перемещается в папку ${folder}`
        : 'Файл удаляется';
    const [title, what] =
      obstacle === 'tooLarge'
        ? [
            'Ошибка отправки файла',
            `Файл "${basename(path)} не отправлен из-за превышения максимального разрешённого размера"`,
          ]
        : ['Ошибка отправки файла в сообщении', `Ошибка отправки файла "${basename(path)}"`];
    this.fail(mailing.id, title, `${what}:\n\n${fate}.\n\n${reasonsOf(errors)}`);
    if (isTaken) await this.finish(file, { action, folder });
    else this.end(file);
  }

  private isWorthTelling(file: MailingUnderWay, obstacle: SendObstacle): boolean {
    const { delays } = this.memory;
    // If the server is unreachable, each pass tries another file, so delays are also counted for the folder.
    const keys = obstacle === 'unreachable' ? [keyOf(file), keyOfFolder(file)] : [keyOf(file)];
    for (const key of keys) delays.set(key, (delays.get(key) ?? 0) + 1);
    return Math.max(...keys.map((key) => delays.get(key)!)) === DELAYS_UNTIL_TOLD;
  }

  /** The letter may have been delivered, so the user has to decide whether to send it again. */
  private leaveUncertain(file: MailingUnderWay): void {
    const text = `Отправка файла "${basename(file.path)}" была прервана: неизвестно, получено ли письмо. Чтобы отправить файл ещё раз, уберите его из папки, а через несколько минут верните.`;
    this.fail(file.mailing.id, 'Ошибка отправки файла', text);
    if (this.keepFromMailing(file, text)) this.end(file);
  }

  private async finishSent(file: MailingUnderWay): Promise<void> {
    const { path, mailing } = file;
    for (const key of [keyOf(file), keyOfFolder(file)]) this.memory.delays.delete(key);
    this.memory.tries.delete(keyOf(file));
    const addresses = mailing.recipients.map(({ email }) => `\n - ${email}`).join('');
    const text = `Файл "${basename(path)} отправлен${addresses && ` получателям:\n${addresses}`}\n\n`;
    logger.info(failure({ ...MAILING, title: 'Отправлены файлы', text }));
    await this.finish(file, { action: mailing.sentFileActions, folder: mailing.folderPathForProcessed });
  }

  /** Moves or deletes the file. If that fails, the file stays and is not sent again. */
  private async finish(file: MailingUnderWay, { action, folder }: FileAction): Promise<void> {
    const { path, mailing } = file;
    const name = basename(path);
    try {
      // If another file has replaced this one, it has not been sent and must stay.
      const isSent = () => isStillThere(file);
      if (await isSent())
        await moveOrDeleteMailedFile(path, { action, folder }, mailing, activeMailings(), isSent);
    } catch (error) {
      const what = `${action === 'move' ? 'перемещения' : 'удаления'} (${action})`;
      const text = `Ошибка ${what} файла "${name}":\n\n${messageOf(error)}`;
      this.fail(mailing.id, `Ошибка ${what} обработанного файла`, text);
      if (!this.keepFromMailing(file, text)) return;
    }
    this.end(file);
  }

  /**
   * Records that the file must not be sent again. Returns false if that fails: then the caller leaves the file to the next pass.
   */
  private keepFromMailing(file: MailingUnderWay, reason: string): boolean {
    const { path, mailing } = file;
    const refusal = dataBase.registerUndeletedMailingFile(path, reason, mailing, file);
    if (refusal) this.fail(mailing.id, refusal.title ?? '', refusal.text ?? '');
    return !refusal;
  }

  private end({ path, messageId }: MailingUnderWay): void {
    dataBase.endMailing(path);
    this.memory.outcomes.delete(messageId);
  }

  /** Handles files whose mailing was interrupted, for example because the process was killed. */
  private async finishInterrupted(): Promise<void> {
    for (const file of dataBase.getMailingsUnderWay().filter(({ path }) => dirname(path) === this.folder))
      await this.attempt(file.mailing.id, async () => {
        const hasArrived = file.isSent || this.memory.outcomes.get(file.messageId);
        if (hasArrived === false || !(await isStillThere(file))) return this.end(file);
        if (hasArrived) return this.finishSent(file);
        return this.leaveUncertain(file);
      });
  }
}
