/*
 * Checks the peak of plain, HLG and PQ sources, alone and nested, with two compositions that
 * contain each other, so that a walk without a memory would never end.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { Composition } from '@/document/records'
import { hdrPeakOfItems } from './hdr-peak'

it('finds the brightest source, also inside compositions that hold each other', () => {
  // The id serves as media id too, and the lookup below turns it into the transfer.
  const video = (id: string) => makeLayer(id, {}, { type: 'video', mediaId: id })
  const nested = (compositionId: string) =>
    makeLayer(compositionId, {}, { type: 'composition', compositionId })
  const compositions = new Map([
    ['outer', { items: [nested('inner')] }],
    ['inner', { items: [video('pq'), nested('outer')] }],
  ]) as Map<string, Composition>
  const peakOf = (...items: Parameters<typeof hdrPeakOfItems>[0]) =>
    hdrPeakOfItems(items, compositions, (id) =>
      id === 'plain' ? null : { transfer: id as 'pq' | 'hlg', primaries: 'bt2020' },
    )
  expect(peakOf(video('plain'))).toBe(1)
  expect(peakOf(video('plain'), video('hlg'))).toBeCloseTo(1000 / 203)
  // PQ is found two levels down and beats the HLG clip beside it.
  expect(peakOf(video('hlg'), nested('outer'))).toBeCloseTo(10_000 / 203)
})
