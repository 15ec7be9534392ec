/*
 * Lists the sections of the certificates screen and offers ways to add a certificate. The chosen
 * section is kept in the store, where the table and the toolbar read it too, so a click here
 * changes all three. The menu for adding is opened by the first item and placed by the element
 * that was clicked.
 */
import { CirclePlus, FileInput, type LucideIcon } from 'lucide-react';
import { useState } from 'react';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import type { CertificateSection } from '../../store/certificates/certificatesState';
import { importCertificate } from '../../store/certificates/importCertificate';
import { openCertificateRequest } from '../../store/certificates/request/requestTabs';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { CERTIFICATE_ICONS } from '../certificateViews/certificateIcons';
import { ActionMenu } from '../common/actions/ActionMenu';
import { SideBarListItem } from '../common/panels/SideBarListItem';

/**
 * The order here is the order on the screen. The first value of each entry is what goes into the
 * store and is compared with the chosen section; it need not match the name of the icon, as
 * "MyAll" with `MY` shows.
 */
const SECTIONS: readonly (readonly [CertificateSection, string, LucideIcon])[] = [
  ['MyAll', 'Личные сертификаты', CERTIFICATE_ICONS.MY],
  ['AddressBook', 'Других пользователей', CERTIFICATE_ICONS.AddressBook],
  ['CaAndRoot', 'Удостоверяющие центры', CERTIFICATE_ICONS.ROOT],
  ['CRL', 'Списки отзыва', CERTIFICATE_ICONS.CRL],
  ['Request', 'Запросы', CERTIFICATE_ICONS.Request],
  ['KEYS', 'Ключи', CERTIFICATE_ICONS.KEYS],
];

/** Sections of the certificates screen, and a menu for adding certificates. */
export function CertificateMenu() {
  const dispatch = useAppDispatch();
  const chosen = useAppSelector(({ certificate }) => certificate.menuChoosed);
  // Both the position of the menu and whether it is open: null means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const choose = (section: CertificateSection): void =>
    void dispatch(certificatesActions.changeMenuChoosed(section));
  return (
    <>
      <SideBarListItem
        title="Добавить сертификат"
        icon={<CirclePlus />}
        clickAction={({ currentTarget }) => setAnchor(currentTarget)}
      />
      {SECTIONS.map(([section, title, Icon]) => (
        <SideBarListItem
          key={section}
          title={title}
          icon={<Icon />}
          selected={section === chosen}
          clickAction={() => choose(section)}
        />
      ))}
      <ActionMenu
        isBeside
        anchor={anchor}
        close={() => setAnchor(null)}
        list={[
          {
            text: 'Импорт из файла',
            icon: <FileInput size={18} />,
            // Passes the section chosen at that moment along with the import.
            action: () => void dispatch(importCertificate({ store: chosen })),
          },
          {
            text: 'Установить из контейнера',
            icon: <CERTIFICATE_ICONS.KEYS size={18} />,
            // Installs nothing itself: it leads to the same section as the "Ключи" item.
            action: () => choose('KEYS'),
          },
          {
            text: 'Создать запрос',
            icon: <CERTIFICATE_ICONS.Request size={18} />,
            action: () => dispatch(openCertificateRequest()),
          },
        ]}
      />
    </>
  );
}
