import { createStore } from '@/base/store'
import { storedValue } from '@/base/stored-value'

/** What the person allows or declines, one by one. */
export const CONSENT_CATEGORIES = ['errors', 'agent', 'usage'] as const

export type ConsentCategory = (typeof CONSENT_CATEGORIES)[number]

export interface TelemetryConsent extends Record<ConsentCategory, boolean> {
  enabled: boolean
  /** Whether the person has made a choice. */
  answered: boolean
}

const CONSENT_KEY = 'quobrix-studio-telemetry-consent'
const NO_CONSENT: TelemetryConsent = {
  enabled: false,
  errors: false,
  agent: false,
  usage: false,
  answered: false,
}

/** What may be sent: nothing before the person has answered. */
export const TelemetryClient = createStore<{
  /** Set once the service has said how it takes reports; nobody is asked before. */
  ready: boolean
  consent: TelemetryConsent
  /** Throws, and changes nothing, when the answer cannot be stored. */
  setConsent(consent: TelemetryConsent): void
}>((set) => ({
  ready: false,
  consent: storedValue(CONSENT_KEY, (stored) => stored as TelemetryConsent, NO_CONSENT),
  setConsent(consent) {
    localStorage.setItem(CONSENT_KEY, JSON.stringify(consent))
    set({ consent })
  },
}))
