/*
 * Checks how verdicts on shaders build up per hash and adapter, when they are saved, and how
 * stored ones are read back. Some tests compare only adapter and reason, in order, because entries
 * recorded by a strike carry the current time.
 */
import { expect, it, vi } from 'vitest'
import type { QuarantineEntry } from '../records'
import { readQuarantineRecord, ShaderQuarantine } from './shader-quarantine'

const HASH = 'a'.repeat(64)

function entryOf(reason: QuarantineEntry['reason'], fields: Partial<QuarantineEntry> = {}): QuarantineEntry {
  return { hash: HASH, adapter: 'card', reason, name: 'Mist', at: 1, ...fields }
}

function reasonsIn(quarantine: ShaderQuarantine): string[] {
  return quarantine.entries().map(({ adapter, reason }) => `${adapter} ${reason}`)
}

it('lets a suspect draw until it is struck again on the same adapter', () => {
  const quarantine = new ShaderQuarantine()
  expect(quarantine.suspect(HASH, 'card', 'Mist')).toBe('suspect')
  expect(quarantine.suspect(HASH, 'other card', 'Mist')).toBe('suspect')
  expect(quarantine.quarantined(HASH, 'card')).toBeUndefined()
  // The second strike on one adapter turns the suspicion into a verdict. Recording removes the key
  // and adds it again, so `card` then stands behind `other card`.
  expect(quarantine.suspect(HASH, 'card', 'Fog')).toBe('lost')
  expect(quarantine.quarantined(HASH, 'card')).toMatchObject({ reason: 'lost', name: 'Fog' })
  expect(reasonsIn(quarantine)).toEqual(['other card suspect', 'card lost'])
  // A lighter verdict can't replace `lost`.
  quarantine.quarantine(HASH, 'card', 'slow', 'Fog')
  expect(quarantine.quarantined(HASH, 'card')?.reason).toBe('lost')
})

it('saves changes alone, and the newest 512 verdicts', () => {
  const quarantine = new ShaderQuarantine()
  const persist = vi.fn()
  quarantine.attach([entryOf('slow')], persist)
  quarantine.lift('b'.repeat(64), 'card')
  // Neither entry is news: `slow` only equals the known severity of 1, and `suspect` is 0.
  quarantine.merge([entryOf('slow'), entryOf('suspect')])
  expect(persist).not.toHaveBeenCalled()
  quarantine.merge([entryOf('lost')])
  expect(persist).toHaveBeenCalledExactlyOnceWith({ version: 1, entries: [entryOf('lost')] })
  // With the entry from before, these make 513, so the last turn drops the oldest, `card`. Its
  // merge to `lost` replaced the value in place and didn't make it newer.
  for (let count = 0; count < 512; count++) quarantine.quarantine(HASH, `card ${count}`, 'slow', 'Mist')
  expect(quarantine.entries()).toHaveLength(512)
  expect(quarantine.quarantined(HASH, 'card')).toBeUndefined()
})

it('joins what this run found with what earlier ones stored', () => {
  const cases = [
    ['suspect', 'suspect', 'lost'],
    ['lost', 'slow', 'lost'],
    ['suspect', 'slow', 'slow'],
  ] as const
  for (const [stored, found, joined] of cases) {
    const quarantine = new ShaderQuarantine()
    // Merging before attaching stands for a verdict found before the stored record was there.
    quarantine.merge([entryOf(found)])
    quarantine.attach([entryOf(stored)], () => {})
    expect(reasonsIn(quarantine)).toEqual([`card ${joined}`])
  }
})

it('reads the sound entries of a stored record', () => {
  const long = 'x'.repeat(300)
  // The first three are refused: capitals fail the hash pattern, `toString` is merely inherited by
  // the severity table, and null has no fields. The last is kept with its other fields repaired.
  const stored = [
    entryOf('slow', { hash: 'A'.repeat(64) }),
    { ...entryOf('slow'), reason: 'toString' },
    null,
    { hash: HASH, adapter: long, reason: 'lost', name: 7, at: 'never' },
  ]
  expect(readQuarantineRecord({ version: 1, entries: stored })).toEqual([
    { hash: HASH, adapter: long.slice(0, 200), reason: 'lost', name: '', at: 0 },
  ])
  for (const nothing of [null, undefined, 'entries', { entries: {} }]) {
    expect(readQuarantineRecord(nothing)).toEqual([])
  }
})
