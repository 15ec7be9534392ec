import { Info } from 'lucide-react';
import type { Area } from '../shell/area';
import { AboutScreen } from './AboutScreen';
import { JournalSettingsPage } from './JournalSettingsPage';

const settings: Area = {
  screens: [
    { path: '/aboutProgram', title: 'О программе', Component: AboutScreen },
    { path: '/paramJournal', title: 'Параметры журнала событий', Component: JournalSettingsPage },
  ],
  menu: [{ label: 'О программе', route: '/aboutProgram', icon: Info, order: 50 }],
};

export default settings;
