/*
 * Registers the screen, the certificate action and the side panels of signature profiles with the
 * shell. The parts are named and loaded lazily, and the route lists decide in which tabs a panel
 * is offered.
 */
import { FileCog } from 'lucide-react';
import { nameOfProfile } from '../../store/signProfiles/nameOfProfile';
import { addProfile } from '../../store/signProfiles/profileTabs';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';

const TABS_WITH_SETTINGS = ['processFileTab', 'signProfileSettings'];
const WITH_PROFILE = [
  'documents',
  'processFileTab',
  'APIImportCertificate',
  'APIExportCertificate',
  'APICertificateInformation',
];

const signProfiles: Area = {
  screens: [
    {
      path: '/signProfileSettings/:index',
      // A key without an entry in settingsProfile, such as a newly added draft, has no saved name
      // to show yet.
      title: ({ settings: { settingsProfile: known } }, key) =>
        known[key] ? nameOfProfile(key, known[key]) : 'Новый профиль',
      Component: lazyPart('SignProfileSettingsScreen'),
    },
  ],
  certificateActions: [
    {
      text: 'Создать профиль подписи',
      icon: FileCog,
      sections: ['MyAll'],
      order: 80,
      // Takes the first of the selected certificates; the new profile signs with it.
      run: ([certificate]) => addProfile(certificate),
    },
  ],
  panels: [
    { routes: WITH_PROFILE, order: 20, Component: lazyPart('SignProfilesPanel') },
    { routes: TABS_WITH_SETTINGS, order: 30, Component: lazyPart('MarkedAreaSettingsPanel') },
    { routes: TABS_WITH_SETTINGS, order: 31, Component: lazyPart('MchdPanel') },
  ],
};
export default signProfiles;
