import { createContext } from 'react'

/** The class of everything that the screens inside open outside of themselves: menus, lists and dialogs. */
export const PortalClass = createContext<string | undefined>(undefined)
