/*
 * Puts a button into the top bar and, behind it, a drawer that shows either the list of profiles
 * and services or the details of one entry. A single state value, `viewed`, decides between the
 * two, and the entry itself is looked up in the store on every render. Editing leads to another
 * tab and closes the drawer, whereas deletion first goes through `RemovalQuestion`. If a web
 * service or local program has opened the tab, the button shows that caller instead of a profile.
 */
import { Cloud, CloudOff, FileText, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { chooseProfile, selectChosenProfile } from '../../../store/signProfiles/chooseProfile';
import { nameOfProfile } from '../../../store/signProfiles/nameOfProfile';
import { addProfile, editProfile } from '../../../store/signProfiles/profileTabs';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import {
  editTrustedService,
  loadTrustedServices,
  nameOfService,
} from '../../../store/webApi/allowedServices';
import { selectCallerOfTab, selectCommandOfTab } from '../../../store/webApi/commandTabs';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelBody } from '../../common/layout';
import { LinkButton } from '../../common/actions/LinkButton';
import { unlessDoubleClick } from '../../common/dialogs/unlessDoubleClick';
import { useTabRoute } from '../../shell/tabPlace';
import { TopBarButton } from '../../shell/topBar/TopBarButton';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { AllowedServices } from '../../webApi/AllowedServices';
import { isServiceCertificateValid } from '../../webApi/resourceVerdict';
import { TrustedServiceView } from '../../webApi/TrustedServiceView';
import { ProfileList } from './ProfileList';
import { type Removed, RemovalQuestion } from './RemovalQuestion';
import { SignProfileView } from './SignProfileView';

/** Button with the name of the current profile, and a panel for choosing another one. */
export function SignProfilesPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The default profile matters here only for deletion: the delete button is disabled while its
  // details are shown.
  const { settingsProfile: profiles, defaultProfile } = useAppSelector(({ settings }) => settings);
  const chosen = useAppSelector((state) => selectChosenProfile(state, route));
  /** The web service or local program that has opened the tab. Its settings are used instead of a profile. */
  const caller = useAppSelector((state) => selectCallerOfTab(state, route));
  /** Local programs are trusted without a certificate. */
  const isTrusted = useAppSelector(
    (state) =>
      selectCommandOfTab(state, route)?.parsedURL.isLocal ||
      isServiceCertificateValid(
        state.webApi.trustedServices.find(({ name }) => name === caller)?.certificate,
      ),
  );
  const [isOpen, setIsOpen] = useState(false);
  /** Id of the profile, or name of the web service, whose details are shown instead of the list. */
  const [viewed, setViewed] = useState('');
  // Ids of profiles and names of services share `viewed`, so both lookups are made with the same
  // value. Once the viewed entry has been deleted from the store, neither finds anything and the
  // drawer falls back to the list without a reset. If both were to match, the service would win in
  // the title, the body and the actions below.
  const profile = profiles[viewed];
  const service = useAppSelector(({ webApi }) => webApi.trustedServices.find(({ name }) => name === viewed));
  const isDetail = Boolean(profile ?? service);

  const close = (): void => setIsOpen(false);
  // Serves the pencil button for both kinds, and also the link in a profile that has no operations
  // yet.
  const edit = (): void => {
    close();
    dispatch(service ? editTrustedService(service) : editProfile(viewed));
  };
  const titleOfDetail = service ? nameOfService(service.name) : nameOfProfile(viewed, profile);
  const [removed, setRemoved] = useState<Removed>();
  // Takes a snapshot of what is to be deleted, so the question keeps its own target and does not
  // follow later changes of `viewed`. A profile is reduced to its id and the name on display, and
  // a service is kept whole.
  const remove = (): void => setRemoved(service ? { service } : { id: viewed, name: titleOfDetail });

  return (
    <>
      <TopBarButton
        icon={!caller ? FileText : isTrusted ? Cloud : CloudOff}
        label={
          caller
            ? nameOfService(caller)
            : profiles[chosen]
              ? nameOfProfile(chosen, profiles[chosen])
              : 'Профиль не выбран'
        }
        onClick={() => {
          // Each opening starts with the list, even if the drawer was closed while it showed
          // details.
          setViewed('');
          setIsOpen(true);
          // The user may have allowed another web service since the last load.
          void dispatch(loadTrustedServices());
        }}
      />
      <TopBarDrawer
        isOpen={isOpen}
        close={close}
        title={isDetail ? titleOfDetail : 'Профили подписи'}
        back={isDetail ? () => setViewed('') : undefined}
        actions={
          isDetail && (
            <>
              <AppIconButton title="Редактировать" icon={<Pencil />} clickAction={edit} />
              <AppIconButton
                title="Удалить"
                icon={<Trash2 />}
                disabled={viewed === defaultProfile}
                clickAction={remove}
              />
            </>
          )
        }
        foot={
          !isDetail && (
            <LinkButton
              onClick={unlessDoubleClick(() => {
                // The drawer is closed without waiting for the new profile.
                close();
                void dispatch(addProfile());
              })}
            >
              Добавить профиль подписи
            </LinkButton>
          )
        }
      >
        {service ? (
          <TrustedServiceView key={viewed} service={service} />
        ) : profile ? (
          <SignProfileView key={viewed} profile={profile} openEditProfile={edit} />
        ) : (
          <PanelBody sx={{ px: 0 }}>
            <ProfileList
              profiles={profiles}
              chosen={caller ? '' : chosen}
              choose={(id) => {
                // With a caller, its settings apply and no profile is marked as chosen, so a click
                // on an entry opens its details rather than choosing it.
                if (caller) {
                  setViewed(id);
                  return;
                }
                // Choosing ends the visit to the drawer. The choice is made for this route, so the
                // route is passed along with the id.
                close();
                void dispatch(chooseProfile(route, id));
              }}
              showDetails={setViewed}
            >
              <AllowedServices showDetails={setViewed} />
            </ProfileList>
          </PanelBody>
        )}
      </TopBarDrawer>
      <RemovalQuestion removed={removed} close={() => setRemoved(undefined)} />
    </>
  );
}
