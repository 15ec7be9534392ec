import type { Area } from '../shell/area';
import { MarkedAreaSettingsPanel } from './stamp/MarkedAreaSettingsPanel';

const signProfiles: Area = {
  panels: [
    { routes: ['processFileTab', 'signProfileSettings'], order: 30, Component: MarkedAreaSettingsPanel },
  ],
};
export default signProfiles;
