import { log, logTo } from '../provider/log';
import { BaseObject } from './baseObject';
import { LoggerLevel } from './enums';

/** The log of the crypto module and its provider. All loggers of a process write to the same file. */
export class Logger extends BaseObject {
  constructor() {
    super({});
  }

  static start(path: string, level: LoggerLevel = LoggerLevel.ALL): Logger {
    const logger = new Logger();
    logger.start(path, level);
    return logger;
  }

  start(path: string, level: LoggerLevel = LoggerLevel.ALL): void {
    logTo(path, level);
    log('info', 'The log begins');
  }

  stop(): void {
    logTo(undefined);
  }
}
