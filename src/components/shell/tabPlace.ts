import { createContext, useContext } from 'react';
import { tabKey } from '../../store/user/routes';

/** The full route of the tab that contains a screen. */
export const TabPlace = createContext('');

/** Route of the tab that contains this component, even while another tab is shown. */
export const useTabRoute = (): string => useContext(TabPlace);

/** Key of this tab among the tabs of the same screen: "3" for "/processFileTab/:3". */
export const useTabKey = (): string => tabKey(useTabRoute());
