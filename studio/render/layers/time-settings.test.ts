/*
 * Checks how raw effect parameters become echo settings and frame grids, including fallbacks,
 * limits and the cases that give null.
 */
import { describe, expect, it } from 'vitest'
import { displacementGrid, echoSettings } from './time-settings'

describe('an echo', () => {
  it.each([
    [
      { numberOfEchoes: 2.7, echoTime: -0.1 },
      { count: 2, echoTimeFrames: -3, start: 1, decay: 0.5 },
    ],
    [
      { numberOfEchoes: 20, decay: 9, operator: 'add' },
      { count: 16, decay: 4, operation: 'lighter' },
    ],
    [{ numberOfEchoes: 'many' }, { count: 3, echoTimeFrames: -1, operation: 'source-over' }],
  ])('reads %j', (params, expected) => {
    // Only the listed fields are compared. At 30 fps -0.1 s makes -3 frames, 2.7 echoes are cut to
    // 2, and a word instead of a number gives the default 3.
    expect(echoSettings(params, 30)).toMatchObject(expected)
  })

  it('leaves the layer alone without echoes or without time between them', () => {
    expect(echoSettings({ numberOfEchoes: 0.5 }, 30)).toBeNull()
    expect(echoSettings({ echoTime: 0 }, 30)).toBeNull()
  })
})

describe('the frames of a time displacement', () => {
  const hd = { width: 1920, height: 1080 }

  it('lie around the present one, as far apart as the resolution says', () => {
    // Half a second reaches 15 frames; 30 / 8 rounds to a stride of 4, and three such steps fit on
    // each side.
    expect(displacementGrid({}, 30, hd, 4)?.grid).toEqual({ first: -12, count: 7, stride: 4 })
    expect(displacementGrid({ maxTime: 0.1 }, 30, hd, 4)?.grid).toEqual({ first: -3, count: 3, stride: 3 })
    // 0.6 frames reach no whole frame.
    expect(displacementGrid({ maxTime: 0.02 }, 30, hd, 4)).toBeNull()
  })

  it('stay few enough for the memory of a GPU', () => {
    const finest = { maxTime: 10, timeResolution: 60 }
    // Eight such pictures would fit, so three steps a side are left: a reach of 600 gives stride
    // 200 and 7 samples.
    const { grid } = displacementGrid(finest, 60, { width: 3840, height: 2160 }, 8)!
    expect(grid.count * 3840 * 2160 * 8).toBeLessThan(512 * 1024 * 1024)
    // Here the limit of 256 samples decides: stride 5, 241 samples.
    expect(displacementGrid(finest, 60, { width: 64, height: 36 }, 4)!.grid.count).toBeLessThan(257)
    const twoSeconds = { maxTime: 2, timeResolution: 30 }
    expect(displacementGrid(twoSeconds, 30, { width: 640, height: 360 }, 4)!.grid.count).toBe(121)
  })
})
