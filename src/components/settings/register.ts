import { Info } from 'lucide-react';
import type { Area } from '../shell/area';
import { later } from '../shell/later';

const settings: Area = {
  screens: [
    { path: '/aboutProgram', title: 'О программе', Component: later('AboutScreen') },
    { path: '/paramJournal', title: 'Параметры журнала событий', Component: later('JournalSettingsPage') },
  ],
  menu: [{ label: 'О программе', route: '/aboutProgram', icon: Info, order: 50 }],
};

export default settings;
