/*
 * Feeds runs of frame numbers to one playback guess and checks which frames it proposes drawing
 * ahead. Each row holds the frames asked for, extra request fields and the proposals of all calls
 * joined in order.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { expect, it } from 'vitest'
import type { GraphicFrameRequest } from '../records'
import { createPlaybackGuess } from './frames-ahead'

const scene = { revision: 'a', durationFrames: 20 } as GraphicSceneReference
const request = { projectId: 'p', scene, values: {}, cache: false }

it.each<[string, number[], Partial<GraphicFrameRequest>, number[]]>([
  ['each frame once', [0, 1, 2, 3, 4, 5, 6, 7, 8], {}, [7, 8, 9, 10, 11]],
  ['frames between two of the scene', [0, 0.8, 1.6, 2.4, 3.2, 4, 4.8], {}, [5.6, 6.4, 7.2]],
  ['nothing past its end', [12, 13, 14, 15, 16, 17, 18, 19], {}, [19]],
  ['nothing while it stands still', [3, 3, 3, 3, 3, 3, 3, 3], {}, []],
  ['nothing that reads the picture below', [0, 1, 2, 3, 4, 5, 6, 7], { background: {} as never }, []],
])('has a scene draw ahead %s', (_, frames, fields, expected) => {
  const framesAfter = createPlaybackGuess()
  // In the first row frame 6 completes five even steps and yields 7, 8 and 9; frames 7 and 8 then
  // add only 10 and 11.
  const ahead = frames.flatMap((frame) => framesAfter({ ...request, frame, ...fields }))
  expect(ahead.map((frame) => Number(frame.toFixed(3)))).toEqual(expected)
})
