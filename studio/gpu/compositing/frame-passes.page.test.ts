/*
 * Draws small canvases through the frame passes on a real GPU device and compares single pixels of
 * the results. One device serves all tests, while each test makes and destroys its own passes. The
 * pictures are flat colours, halves or stripes, so that the expected values can be worked out by
 * hand.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { pixelAt, readPixels, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { DepthEffectPass, TimeDisplacementPass, VideoFramePass, writeDepthSettings } from './frame-passes'

const { width, height } = TEST_SIZE
let device: GPUDevice

beforeAll(async () => {
  device = await testDevice()
})

describe('VideoFramePass', () => {
  it('mixes two pictures, in linear light when the project does', () => {
    const pass = new VideoFramePass(device)
    const [black, white] = [testCanvas('#000000'), testCanvas('#ffffff')]
    expect(pixelAt(pass.mix(black, white, { weight: 0.5 })!)).toEqual([128, 128, 128, 255])
    // Half of the light of white is encoded as 188 in sRGB, whereas mixing the encoded values
    // gives 128.
    expect(pixelAt(pass.mix(black, white, { weight: 0.5, linear: true })!)).toEqual([188, 188, 188, 255])
    // A quarter of 255 is 63.75, which rounds to 64.
    expect(pixelAt(pass.mix(black, white, { weight: 0.25, halfFloat: true })!)[0]).toBe(64)
    // One row less is enough for the pictures not to match, and then there is no result.
    expect(pass.mix(black, new OffscreenCanvas(width, height - 1), { weight: 0.5 })).toBeNull()
    pass.destroy()
  })

  it('takes the matte colour out of premultiplied alpha', () => {
    // Half-covered pure red, premultiplied over white.
    const picture = testCanvas('rgb(255 128 128 / 0.5)')
    const pass = new VideoFramePass(device)
    const [red, green, blue, alpha] = pixelAt(
      pass.mix(picture, picture, { weight: 0, matteColor: '#ffffff' })!,
    )
    // The matte adds 255 * (1 - 128 / 255) = 127 to each channel. Green keeps 128 - 127 = 1, which
    // divided by the alpha of 0.5 makes 2, hence the small tolerance below.
    expect([red, alpha]).toEqual([255, 128])
    expect(Math.max(green, blue)).toBeLessThanOrEqual(3)
    pass.destroy()
  })
})

describe('DepthEffectPass', () => {
  /** Far on the left, near on the right. */
  const depthMap = () =>
    testCanvas((context) => {
      context.fillRect(0, 0, 32, height)
      context.fillStyle = '#ffffff'
      context.fillRect(32, 0, 32, height)
    })

  it('fogs what is far and keeps the depths that a matte asks for', () => {
    const pass = new DepthEffectPass(device)
    const picture = testCanvas('#ff0000')
    const fogged = pass.render(
      picture,
      depthMap(),
      { mode: 'fog', focus: 0.6, range: 0.5, amount: 1, color: '#0000ff' },
      { pixelScale: 1 },
    )!
    // Column 8 lies in the far half and takes the fog colour whole; column 56 lies in the near
    // half and stays red.
    expect([pixelAt(fogged, 8), pixelAt(fogged, 56)]).toEqual([
      [0, 0, 255, 255],
      [255, 0, 0, 255],
    ])
    const matte = { mode: 'matte', focus: 1, range: 0.4, amount: 0.1 } as const
    const kept = pass.render(picture, depthMap(), matte, { pixelScale: 1 })!
    expect([8, 56].map((x) => pixelAt(kept, x)[3])).toEqual([0, 255])
    const cut = pass.render(picture, depthMap(), { ...matte, invert: true }, { pixelScale: 1 })!
    expect([8, 56].map((x) => pixelAt(cut, x)[3])).toEqual([255, 0])
    pass.destroy()
  })

  it('blurs only beyond the focus', () => {
    const stripes = testCanvas((context) => {
      context.fillRect(0, 0, width, height)
      context.fillStyle = '#ffffff'
      for (let x = 0; x < width; x += 4) context.fillRect(x, 0, 2, height)
    })
    const pass = new DepthEffectPass(device)
    const blurred = pass.render(
      stripes,
      depthMap(),
      { mode: 'blur', focus: 1, range: 0.2, amount: 6 },
      { pixelScale: 1 },
    )!
    // The stripes repeat every 4 px, so column 48 is white and 50 black. Exact values prove that
    // the near half isn't softened at all.
    expect([48, 50].map((x) => pixelAt(blurred, x, 18)[0])).toEqual([255, 0])
    // The same two places in a stripe, but in the far half, where both come close to the mean of
    // black and white.
    for (const x of [12, 14]) expect(Math.abs(pixelAt(blurred, x, 18)[0] - 128)).toBeLessThan(40)
    pass.destroy()
  })

  it('blurs without grain where the blur is weaker than its maximum', () => {
    const size = 160
    const picture = new OffscreenCanvas(size, size)
    const context = picture.getContext('2d')!
    context.fillRect(0, 0, size, size)
    context.fillStyle = '#ffffff'
    for (let x = 0; x < size; x += 4) context.fillRect(x, 0, 2, size)
    const depth = new OffscreenCanvas(size, size)
    const pass = new DepthEffectPass(device)
    // The gray is 161 / 255 = 0.63, nearer to the focus of 1 than black, so its blur stays below
    // the full amount.
    for (const [gray, amount] of [
      ['#a1a1a1', 24],
      ['#a1a1a1', 100],
      ['#000000', 60],
    ] as const) {
      const depthContext = depth.getContext('2d')!
      depthContext.fillStyle = gray
      depthContext.fillRect(0, 0, size, size)
      const settings = { mode: 'blur', focus: 1, range: 0.2, amount } as const
      const pixel = readPixels(pass.render(picture, depth, settings, { pixelScale: 1 })!)
      // The stripes stand upright, so a column differs by grain alone.
      const column = Array.from({ length: 40 }, (_, y) => pixel(80, 60 + y)[0])
      expect(Math.max(...column) - Math.min(...column), `${gray} ${amount}`).toBeLessThan(4)
    }
    pass.destroy()
  })

  it('scales only the blur with the render size', () => {
    const amountOf = (mode: 'blur' | 'fog', amount: number) => {
      const uniforms = new DataView(new ArrayBuffer(64))
      writeDepthSettings(uniforms, { mode, focus: 1, range: 0.2, amount }, 2)
      // The last argument is the pixel scale: a blur of 24 px becomes 48, while the share of fog
      // has no unit of length and stays 0.5.
      return uniforms.getFloat32(40, true)
    }
    expect(amountOf('blur', 24)).toBe(48)
    expect(amountOf('fog', 0.5)).toBe(0.5)
  })
})

describe('TimeDisplacementPass', () => {
  it('takes each pixel from the moment that the map names', () => {
    const samples = ['#ff0000', '#00ff00', '#0000ff'].map((color) => testCanvas(color))
    const map = testCanvas((context) => {
      for (const [index, gray] of ['#000000', '#808080', '#ffffff'].entries()) {
        context.fillStyle = gray
        context.fillRect(index * 16, 0, 16, height)
      }
    })
    const pass = new TimeDisplacementPass(device)
    // The three samples stand at -4, 0 and 4. Black asks for -4 and white for 4; the middle gray,
    // 128 / 255, falls just beside 0 and is rounded to it by the quantum.
    const options = { grid: { first: -4, count: 3, stride: 4 }, quantum: 4, maxOffset: 4 }
    const displaced = pass.render(samples, map, options)!
    // Column 56 lies beyond the three painted strips of 16 px and shows the undisplaced moment.
    expect([8, 24, 40, 56].map((x) => pixelAt(displaced, x))).toEqual([
      [255, 0, 0, 255],
      [0, 255, 0, 255],
      [0, 0, 255, 255],
      [0, 255, 0, 255],
    ])
    // Two samples can't fill a grid of three, so nothing is drawn.
    expect(pass.render(samples.slice(1), map, options)).toBeNull()
    pass.destroy()
  })
})
