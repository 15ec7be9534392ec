export { ConnectionSettings } from './connectionSettings';
export { Csp, type ContainerDescription } from './csp';
export { ModuleInfo } from './moduleInfo';
