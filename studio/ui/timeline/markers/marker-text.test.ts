/*
 * Checks the texts made for triggers and for a marker's tooltip. The names of kinds are looked up
 * with the same translate function that the code is given, while the other parts are spelled out.
 * The only layer in the map is L, so any other itemId stands for a deleted one.
 */
import { expect, it } from 'vitest'
import { translate } from '@/base/translate'
import { makeClip } from '@/document/core/timeline-fixture'
import type { MarkerTrigger } from '@/document/records'
import { describeMarkerTrigger, markerTooltip } from './marker-text'

const layers = new Map([['L', makeClip('L', 'V1', 0, 10, { label: 'Logo' })]])
const kind = (name: MarkerTrigger['kind']) => translate(`timeline.markers.kind.${name}`)

// The first row gives no scale and so expects the default of 1.2, shown as 120%.
it.each<[Partial<MarkerTrigger>, string[]]>([
  [{ kind: 'zoom' }, [kind('zoom'), '120%', 'Logo']],
  [{ kind: 'zoom', scale: 1.5 }, [kind('zoom'), '150%', 'Logo']],
  [{ kind: 'emphasis' }, [kind('emphasis'), 'Primary', 'Logo']],
  [{ kind: 'beat', beat: 'Drop' }, [kind('beat'), 'Drop', 'Logo']],
  [{ kind: 'cut', itemId: 'gone' }, [kind('cut'), 'The layer was deleted']],
])('describes the trigger %o', (fields, parts) => {
  // The row's fields come last, so that the cut can replace the layer's id.
  const trigger = { id: 't', itemId: 'L', ...fields } as MarkerTrigger
  expect(describeMarkerTrigger(trigger, layers, translate)).toBe(parts.join(' · '))
})

it('tells of a marker only what it has', () => {
  const marker = { id: 'm', frame: 0, color: '#fff' }
  expect(markerTooltip(marker, 'Marker 1', translate)).toBe('Marker 1')
  expect(markerTooltip({ ...marker, clipId: 'L', note: 'Cut' }, 'Marker 1', translate)).toBe(
    'Marker 1 · On a clip · Cut',
  )
})
