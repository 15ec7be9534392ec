import { FileText, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { chooseProfile, selectChosenProfile } from '../../../store/signProfiles/chooseProfile';
import { nameOfProfile } from '../../../store/signProfiles/nameOfProfile';
import { addProfile, editProfile } from '../../../store/signProfiles/profileTabs';
import { removeProfile } from '../../../store/signProfiles/signProfileRequests';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/AppIconButton';
import { PanelBody } from '../../common/layout';
import { LinkButton } from '../../common/LinkButton';
import { unlessDoubleClick } from '../../common/unlessDoubleClick';
import { useTabRoute } from '../../shell/tabPlace';
import { TopBarButton } from '../../shell/topBar/TopBarButton';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { ProfileList } from './ProfileList';
import { SignProfileView } from './SignProfileView';

/** Which profile applies here, and all others to choose from. */
export function SignProfilesPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { settingsProfile: profiles, defaultProfile } = useAppSelector(({ settings }) => settings);
  const chosen = useAppSelector((state) => selectChosenProfile(state, route));
  const [isOpen, setIsOpen] = useState(false);
  /** The profile that is looked at, in the place of the list. */
  const [viewed, setViewed] = useState('');
  const profile = profiles[viewed];

  const close = (): void => setIsOpen(false);
  const edit = (): void => {
    close();
    dispatch(editProfile(viewed));
  };

  return (
    <>
      <TopBarButton
        icon={FileText}
        label={profiles[chosen] ? nameOfProfile(chosen, profiles[chosen]) : 'Профиль не выбран'}
        onClick={() => {
          setViewed('');
          setIsOpen(true);
        }}
      />
      <TopBarDrawer
        isOpen={isOpen}
        close={close}
        title={profile ? nameOfProfile(viewed, profile) : 'Профили подписи'}
        back={profile && (() => setViewed(''))}
        actions={
          profile && (
            <>
              <AppIconButton title="Редактировать" icon={<Pencil />} clickAction={edit} />
              <AppIconButton
                title="Удалить"
                icon={<Trash2 />}
                disabled={viewed === defaultProfile}
                clickAction={() => void dispatch(removeProfile(route, viewed))}
              />
            </>
          )
        }
        foot={
          !profile && (
            <LinkButton
              onClick={unlessDoubleClick(() => {
                close();
                void dispatch(addProfile());
              })}
            >
              Добавить профиль подписи
            </LinkButton>
          )
        }
      >
        {profile ? (
          <SignProfileView key={viewed} profile={profile} openEditProfile={edit} />
        ) : (
          <PanelBody sx={{ px: 0 }}>
            <ProfileList
              profiles={profiles}
              chosen={chosen}
              choose={(id) => {
                close();
                void dispatch(chooseProfile(route, id));
              }}
              showDetails={setViewed}
            />
          </PanelBody>
        )}
      </TopBarDrawer>
    </>
  );
}
