/*
 * Fetches the settings of the service once per page and shares that one promise among all callers.
 */
import { hostedApiJson } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'

export interface RuntimeSettings {
  flags: Readonly<Record<string, boolean>>
  telemetry: { enabled: boolean; usageSampleRate: number }
}

const DEFAULTS: RuntimeSettings = {
  flags: {},
  telemetry: { enabled: false, usageSampleRate: 1 },
}

const log = createLogger('RuntimeSettings')
/**
 * Holds the promise, not the result, so calls made during the request join it. A failed request
 * also resolves, to the defaults, and isn't repeated before the page reloads.
 */
let loading: Promise<RuntimeSettings> | null = null

/** What the service sets for all pages, asked for once; the defaults without a service or an answer. */
export function loadRuntimeSettings(): Promise<RuntimeSettings> {
  loading ??= import.meta.env.VITE_API_ORIGIN ? readSettings() : Promise.resolve(DEFAULTS)
  return loading
}

async function readSettings(): Promise<RuntimeSettings> {
  try {
    const answer = await hostedApiJson<Partial<RuntimeSettings>>('/api/runtime', { method: 'GET' }, null)
    // Fills gaps field by field: an answer with only `enabled: true` under `telemetry` keeps the
    // sample rate of 1.
    return {
      flags: answer.flags ?? {},
      telemetry: { ...DEFAULTS.telemetry, ...answer.telemetry },
    }
  } catch (error) {
    log.warn('The runtime settings could not be read', error)
    return DEFAULTS
  }
}
