import { createStore } from '@/base/store'
import { keepText, storedChoice } from '@/base/stored-value'
import { applyStoredTheme } from './theme'

export const THEME_PREFERENCES = ['light', 'dark', 'system'] as const

export type ThemePreference = (typeof THEME_PREFERENCES)[number]

const STORAGE_KEY = 'quobrix-studio-theme'

/** What the person chose; the page's root tells what is painted. */
export const ThemePreferenceStore = createStore<{
  preference: ThemePreference
  setPreference(preference: ThemePreference): void
}>((set) => ({
  preference: storedChoice(STORAGE_KEY, THEME_PREFERENCES, 'dark'),
  setPreference(preference) {
    if (!keepText(STORAGE_KEY, preference)) return
    applyStoredTheme()
    set({ preference })
  },
}))

/** Follows the system and the other tabs of the studio. The answer ends it. */
export function followThemeChanges(): () => void {
  const stop = new AbortController()
  const options = { signal: stop.signal }
  matchMedia('(prefers-color-scheme: light)').addEventListener('change', applyStoredTheme, options)
  const followOtherTab = (event: StorageEvent) => {
    if (event.key !== STORAGE_KEY) return
    applyStoredTheme()
    ThemePreferenceStore.setState({ preference: storedChoice(STORAGE_KEY, THEME_PREFERENCES, 'dark') })
  }
  addEventListener('storage', followOtherTab, options)
  return () => stop.abort()
}
