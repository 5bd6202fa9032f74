/*
 * Checks how a timeline frame maps to a scene frame, which requests are refused, and how a source
 * keeps its last picture and its session. Sessions and pictures are fakes, so only the calls made
 * on them count.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { describe, expect, it, vi } from 'vitest'
import type { GraphicItem } from '@/document/records'
import type { GraphicFrameRequest, GraphicSession } from '../records'
import {
  createSceneFrameSource,
  graphicSceneSourceFrame,
  validateGraphicFrameRequest,
} from './graphic-frames'

/**
 * Declares no background input, which is why a request with a background is refused below.
 */
const scene = { projectId: 'p', durationFrames: 60, fps: 30 } as GraphicSceneReference
const request: GraphicFrameRequest = { projectId: 'p', scene, frame: 5, values: {}, cache: true }

describe('the scene frame of a graphic', () => {
  // Clips start at timeline frame 10. At half speed, frame 20 gives (20 - 10) * 0.5 = 5, and frame
  // 500 would give 245 but stops at 60 - 0.5 = 59.5. Reversed, the first frame shows 60 - 1 = 59.
  const item = (fields: Partial<GraphicItem>) =>
    ({ type: 'graphic', from: 10, scene, ...fields }) as GraphicItem

  it.each<[string, Partial<GraphicItem>, number, number]>([
    ['follows the timeline', {}, 20, 10],
    ['starts where the clip does', { sourceStart: 12 }, 10, 12],
    ['runs at its speed', { speed: 0.5 }, 20, 5],
    ['runs back from the end', { isReversed: true }, 10, 59],
    ['reaches no further than the last moment', { speed: 0.5 }, 500, 59.5],
  ])('%s', (_, fields, frame, expected) => {
    expect(graphicSceneSourceFrame(item(fields), frame, 30)).toBe(expected)
  })
})

it.each<[Partial<GraphicFrameRequest>, string]>([
  [{ frame: 60 }, 'Graphic frame is outside its source range.'],
  [{ projectId: 'other' }, 'Graphic scene project identity changed.'],
  [
    { background: { width: 1, height: 1, data: new ArrayBuffer(4) } },
    'The graphic did not declare a composition background input.',
  ],
])('refuses %j', (fields, message) => {
  expect(() => validateGraphicFrameRequest({ ...request, ...fields }, scene)).toThrow(message)
})

describe('a scene that draws for the worker', () => {
  const makeImage = () => ({ close: vi.fn() }) as unknown as ImageBitmap
  function makeSession(): GraphicSession {
    return {
      frame: vi.fn(async () => ({ image: makeImage(), width: 10, height: 10 })),
      dispose: vi.fn(),
    } as Partial<GraphicSession> as GraphicSession
  }

  it('draws a picture once for the same values in any order', async () => {
    // `cache` is true in the request, so each picture is handed out as a copy made by this
    // function.
    vi.stubGlobal('createImageBitmap', async () => makeImage())
    const session = makeSession()
    const source = createSceneFrameSource(async () => session)
    await source.frame({ ...request, values: { a: 1, b: 2 } })
    // Values are sorted by name before they are compared, so this request matches the kept
    // picture; changing `b` to 3 below forces a new draw.
    await source.frame({ ...request, values: { b: 2, a: 1 } })
    expect(session.frame).toHaveBeenCalledTimes(1)
    await source.frame({ ...request, values: { a: 1, b: 3 } })
    expect(session.frame).toHaveBeenCalledTimes(2)
    vi.unstubAllGlobals()
  })

  it('closes a session that opens too late', async () => {
    const session = makeSession()
    let open = (_: GraphicSession) => {}
    // The session opens when the test says so. `frame` calls the opener before its first await, so
    // `open` is already the resolver when it is used below.
    const source = createSceneFrameSource(() => new Promise((resolve) => (open = resolve)))
    const frame = source.frame(request)
    source.dispose()
    open(session)
    await expect(frame).rejects.toThrow('The scene frame source is closed.')
    // Nobody else holds the late session, so the source itself has to dispose of it.
    expect(session.dispose).toHaveBeenCalled()
    await expect(source.frame(request)).rejects.toThrow('The scene frame source is closed.')
  })
})
