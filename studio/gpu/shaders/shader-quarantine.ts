import type { QuarantineEntry } from '../records'

interface QuarantineState {
  version: 1
  /** Oldest first. */
  entries: QuarantineEntry[]
}

const MAX_ENTRIES = 512
const MAX_ADAPTER_LENGTH = 200
const MAX_NAME_LENGTH = 64
const SHADER_HASH = /^[0-9a-f]{64}$/
const SEVERITY: Readonly<Record<QuarantineEntry['reason'], number>> = { suspect: 0, slow: 1, lost: 2 }

/** The shaders that took a graphics device down or ran far past their time, by adapter. */
export class ShaderQuarantine {
  private byKey = new Map<string, QuarantineEntry>()
  private persist: (state: QuarantineState) => void = () => {}

  entries(): QuarantineEntry[] {
    return [...this.byKey.values()]
  }

  /** Undefined for a suspect, which still draws. */
  quarantined(hash: string, adapter: string): QuarantineEntry | undefined {
    const entry = this.byKey.get(keyOf({ hash, adapter }))
    return entry?.reason === 'suspect' ? undefined : entry
  }

  /** A second suspicion is a verdict. Answers what is recorded now. */
  suspect(hash: string, adapter: string, name: string): QuarantineEntry['reason'] {
    const known = this.byKey.get(keyOf({ hash, adapter }))
    if (known && known.reason !== 'suspect') return known.reason
    const reason = known ? 'lost' : 'suspect'
    this.record({ hash, adapter, reason, name, at: Date.now() })
    return reason
  }

  quarantine(hash: string, adapter: string, reason: 'slow' | 'lost', name: string): void {
    if (this.byKey.get(keyOf({ hash, adapter }))?.reason === 'lost') return
    this.record({ hash, adapter, reason, name, at: Date.now() })
  }

  lift(hash: string, adapter: string): void {
    if (this.byKey.delete(keyOf({ hash, adapter }))) this.save()
  }

  /** Takes over the verdicts of a worker; the heavier one stays. */
  merge(entries: readonly QuarantineEntry[]): void {
    const news = entries.filter((entry) => {
      const known = this.byKey.get(keyOf(entry))
      const isNews = !known || SEVERITY[entry.reason] > SEVERITY[known.reason]
      if (isNews) this.byKey.set(keyOf(entry), entry)
      return isNews
    })
    if (news.length === 0) return
    this.trim()
    this.save()
  }

  /** At the page's start: what earlier runs found, joined by what this one has found already. */
  attach(stored: readonly QuarantineEntry[], persist: (state: QuarantineState) => void): void {
    const found = this.entries()
    this.byKey = new Map(stored.map((entry) => [keyOf(entry), entry]))
    for (const entry of found) {
      const known = this.byKey.get(keyOf(entry))
      const isStruckTwice = known?.reason === 'suspect' && entry.reason === 'suspect'
      if (isStruckTwice) this.byKey.set(keyOf(entry), { ...entry, reason: 'lost' })
      else if (!known || SEVERITY[known.reason] <= SEVERITY[entry.reason]) {
        this.byKey.set(keyOf(entry), entry)
      }
    }
    this.persist = persist
    if (found.length === 0) return
    this.trim()
    this.save()
  }

  /** As the newest. */
  private record(entry: QuarantineEntry): void {
    this.byKey.delete(keyOf(entry))
    this.byKey.set(keyOf(entry), entry)
    this.trim()
    this.save()
  }

  private trim(): void {
    for (const key of this.byKey.keys()) {
      if (this.byKey.size <= MAX_ENTRIES) return
      this.byKey.delete(key)
    }
  }

  private save(): void {
    this.persist({ version: 1, entries: this.entries() })
  }
}

/** One a page or worker. */
export const shaderQuarantine = new ShaderQuarantine()

/** Keeps the sound entries of a stored state; none of anything else. */
export function readQuarantineRecord(stored: unknown): QuarantineEntry[] {
  const entries = (stored as { entries?: unknown } | null | undefined)?.entries
  if (!Array.isArray(entries)) return []
  return entries.flatMap((entry: unknown) => readEntry(entry) ?? []).slice(-MAX_ENTRIES)
}

function readEntry(stored: unknown): QuarantineEntry | null {
  const { hash, adapter, reason, name, at } = (stored ?? {}) as Record<string, unknown>
  if (typeof hash !== 'string' || !SHADER_HASH.test(hash) || typeof adapter !== 'string') return null
  if (typeof reason !== 'string' || !Object.hasOwn(SEVERITY, reason)) return null
  return {
    hash,
    adapter: adapter.slice(0, MAX_ADAPTER_LENGTH),
    reason: reason as QuarantineEntry['reason'],
    name: typeof name === 'string' ? name.slice(0, MAX_NAME_LENGTH) : '',
    at: Number.isFinite(at) ? Number(at) : 0,
  }
}

function keyOf({ hash, adapter }: Pick<QuarantineEntry, 'hash' | 'adapter'>): string {
  return `${hash}|${adapter}`
}
