/*
 * Declares the commands for requests, revocation lists and certificates as data, each with its
 * sections, its place in the order and a `run` function. `run` gets the chosen items and, where
 * needed, a route, and hands them to the store functions that do the work.
 */
import { ExternalLink, FileClock, FileInput, FolderSearch, Send } from 'lucide-react';
import { withMail } from '../../shared/withMail';
import {
  sendRequestByMail,
  showRequestInFolder,
  viewCertificate,
} from '../../store/certificates/exportCertificate';
import { importCertificate } from '../../store/certificates/importCertificate';
import { openCertificateRequest } from '../../store/certificates/request/requestTabs';
import type { CertificateAction } from '../shell/area';

export const sectionActions: readonly CertificateAction[] = [
  {
    text: 'Создать запрос',
    icon: FileClock,
    sections: ['Request'],
    order: 10,
    takes: 'none',
    // The wrapper keeps the arguments of `run` from reaching `openCertificateRequest`.
    run: () => openCertificateRequest(),
  },
  {
    text: 'Показать в папке',
    icon: FolderSearch,
    sections: ['Request'],
    order: 20,
    // Uses only the first item, so the caller must pass at least one.
    run: ([request]) => showRequestInFolder(request!),
  },
  ...withMail<CertificateAction>({
    text: 'Отправить',
    icon: Send,
    sections: ['Request'],
    order: 30,
    run: ([request], route) => sendRequestByMail(route, request!),
  }),
  {
    text: 'Импорт из файла',
    icon: FileInput,
    sections: ['CRL'],
    order: 40,
    takes: 'none',
    run: () => importCertificate({ store: 'CRL' }),
  },
];

/**
 * Exported apart from the list above, so whoever shows the commands must add it separately.
 */
export const openAction: CertificateAction = {
  text: 'Открыть',
  icon: ExternalLink,
  sections: ['MyAll', 'AddressBook', 'CaAndRoot'],
  order: 15,
  run: ([certificate], route) => viewCertificate(route, certificate!),
};
