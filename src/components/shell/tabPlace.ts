import { createContext, useContext } from 'react';
import { tabKey } from '../../store/user/routes';

/** The full route of the tab that a screen is drawn in. */
export const TabPlace = createContext('');

/** The route of the tab that this component stands in, also while another tab is shown. */
export const useTabRoute = (): string => useContext(TabPlace);

/** What tells this tab from others of the same screen: "3" of "/processFileTab/:3". */
export const useTabKey = (): string => tabKey(useTabRoute());
