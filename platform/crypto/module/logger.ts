import { log, logTo } from '../provider/log';
import { BaseObject } from './baseObject';
import { LoggerLevel } from './enums';

/** The log of the module and the provider; there is one for each process. */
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
