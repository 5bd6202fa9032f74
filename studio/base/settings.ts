import { isRecord } from '@quobrix/agent-core/plain-data'
import { createStore } from './store'
import { keepValue, storedValue } from './stored-value'

interface StudioSettings {
  /** Minutes; 0 turns autosave off. */
  autoSaveInterval: number
  /** The person's key for a command; an empty text unbinds it. */
  hotkeyOverrides: Record<string, string>
  defaultCaptionRecipeId: string
  showFilmstrips: boolean
  enableFilmstripExtraction: boolean
  keepFullAccess: boolean
  autoAnalyzeImports: boolean
  /** Numbered stills that are chosen together become one video clip. */
  importImageSequences: boolean
  /** 0 takes the project's rate. */
  imageSequenceFps: number
  localAiSetupSeen: boolean
  linkedSelectionEnabled: boolean
}

interface StudioSettingsState extends StudioSettings {
  setSetting<Key extends keyof StudioSettings>(key: Key, value: StudioSettings[Key]): void
}

const STORAGE_KEY = 'quobrix-studio-settings'

const DEFAULT_SETTINGS: StudioSettings = {
  autoSaveInterval: 1,
  hotkeyOverrides: {},
  defaultCaptionRecipeId: 'clean-highlight',
  showFilmstrips: true,
  enableFilmstripExtraction: true,
  keepFullAccess: false,
  autoAnalyzeImports: true,
  importImageSequences: true,
  imageSequenceFps: 0,
  localAiSetupSeen: false,
  linkedSelectionEnabled: true,
}

/** What the person set for this device. */
export const StudioSettingsStore = createStore<StudioSettingsState>((set) => ({
  ...DEFAULT_SETTINGS,
  ...readSettings(),
  setSetting(key, value) {
    set({ [key]: value })
    keepValue(STORAGE_KEY, { ...readSettings(), [key]: value })
  },
}))

// Another tab of the studio writes the same settings.
if ('window' in globalThis) {
  window.addEventListener('storage', (event) => {
    if (event.key === STORAGE_KEY) StudioSettingsStore.setState(readSettings())
  })
}

function readSettings(): Partial<StudioSettings> {
  return storedValue(STORAGE_KEY, knownSettings, {})
}

/** Those whose values have the right type. */
function knownSettings(stored: unknown): Partial<StudioSettings> {
  if (!isRecord(stored)) return {}
  return Object.fromEntries(
    Object.entries(DEFAULT_SETTINGS).flatMap(([key, standard]) => {
      const value = Object.hasOwn(stored, key) ? stored[key] : undefined
      const fits = isRecord(standard) ? isTextRecord(value) : typeof value === typeof standard
      return fits ? [[key, value]] : []
    }),
  )
}

function isTextRecord(value: unknown): boolean {
  return isRecord(value) && Object.values(value).every((entry) => typeof entry === 'string')
}
