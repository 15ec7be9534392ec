export { LoggerLevel } from './enums';
export { Logger } from './logger';
