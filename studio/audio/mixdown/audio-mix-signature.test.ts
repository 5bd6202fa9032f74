/*
 * Checks that the signature of a mix survives a new label but not a new volume or equaliser value.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { expect, it } from 'vitest'
import { makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { audioMixSignature } from './audio-mix-signature'

it('is another one only when something is heard differently', () => {
  const clip = makeClip('a', 'V1', 0, 10)
  const signature = (item: TimelineItem) =>
    runAtOnce(
      audioMixSignature(
        [item, makeClip('t', 'V1', 0, 10, { type: 'text' })],
        [],
        [makeCrossfade('a', 'b')],
        [],
      ),
    )
  // Each spread makes a new object, so the text cached for `clip` is not reused here.
  expect(signature({ ...clip, label: 'Renamed' })).toBe(signature(clip))
  expect(signature({ ...clip, volume: -6 } as TimelineItem)).not.toBe(signature(clip))
  expect(signature({ ...clip, audioEqLowQ: 2 } as TimelineItem)).not.toBe(signature(clip))
})
