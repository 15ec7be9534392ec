/*
 * Describes the about page and the journal settings page for the shell; only the about page gets a
 * menu entry, the other just a route.
 */
import { Info } from 'lucide-react';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';

const settings: Area = {
  screens: [
    { path: '/aboutProgram', title: 'О программе', Component: lazyPart('AboutScreen') },
    { path: '/paramJournal', title: 'Параметры журнала событий', Component: lazyPart('JournalSettingsPage') },
  ],
  menu: [{ label: 'О программе', route: '/aboutProgram', icon: Info, order: 50 }],
};

export default settings;
