/*
 * Drives GpuPipelineManager through opening, device loss, refused work and disposal, building real
 * pipelines on a real WebGPU device while the effect chain and the 3D pass are mocked. Each test
 * gets a device first, then a manager whose `openEffects` returns an engine on that device. Making
 * an engine also renews `loseDevice`, so a test can announce a loss although the device keeps
 * working.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { shadersDrawingAtLoss } from './device'
import { GpuPipelineManager } from './pipeline-manager'
import { pixelAt, testCanvas, testDevice } from './pixels-fixture'
import type { EffectsEngine } from './records'

let device: GPUDevice
let loseDevice: (info: GPUDeviceLostInfo) => void

// `testDevice` also sets the handler for uncaptured errors, so a test that clears it doesn't
// affect the next one.
beforeEach(async () => {
  device = await testDevice()
})

/** An effect chain on the real device, whose loss only the test decides. */
function standInEngine() {
  const lost = new Promise<GPUDeviceLostInfo>((resolve) => {
    loseDevice = resolve
  })
  // An own property hides the prototype's getter. It must stay configurable, as a second engine in
  // one test defines it again on the same device, which would throw otherwise.
  Object.defineProperty(device, 'lost', { value: lost, configurable: true })
  return {
    getDevice: () => device,
    setShaderMode: vi.fn(),
    setLinearLight: vi.fn(),
    setHdrPeak: vi.fn(),
    configureCanvas: vi.fn((canvas: OffscreenCanvas, colorSpace?: PredefinedColorSpace) => {
      const context = canvas.getContext('webgpu')
      context?.configure({ device, format: 'bgra8unorm', colorSpace })
      return context
    }),
    destroy: vi.fn(),
  } satisfies EffectsEngine
}

function openManager(openEffects: () => Promise<EffectsEngine | null>) {
  const lease = { release: vi.fn() }
  const openScene3DPass = vi.fn(async () => ({ use: () => lease }))
  const manager = new GpuPipelineManager({
    shaderMode: 'export',
    linearLight: true,
    openEffects,
    openScene3DPass,
  })
  return { manager, lease, openScene3DPass }
}

describe('GpuPipelineManager', () => {
  it('opens one effect chain for all who wait, and nothing before it', async () => {
    const engine = standInEngine()
    const openEffects = vi.fn(async () => engine)
    const { manager } = openManager(openEffects)
    // No chain exists yet, so the manager keeps the 4 and hands it on when the chain opens.
    manager.setHdrPeak(4)
    expect([manager.ensureCompositor(), manager.ensureLinear(), manager.ensureCompositeOutput(8, 8)]).toEqual(
      [false, false, null],
    )
    expect(() => manager.ensureTexturePool()).toThrow('GPU texture pool requested before GPU pipeline')
    const [effects, blend] = await Promise.all([manager.ensureEffects(), manager.ensureCanvasBlend()])
    expect(effects).toBe(engine)
    expect(blend).not.toBeNull()
    expect(openEffects).toHaveBeenCalledOnce()
    expect(
      [engine.setShaderMode, engine.setLinearLight, engine.setHdrPeak].map((set) => set.mock.lastCall),
    ).toEqual([['export'], [true], [4]])
    manager.dispose()
    expect(engine.destroy).toHaveBeenCalledOnce()
    expect(await manager.ensureCanvasBlend()).toBeNull()
  })

  it('starts afresh after a lost device and tells so once', async () => {
    const openEffects = vi.fn(async () => standInEngine())
    const { manager, lease } = openManager(openEffects)
    const first = await manager.ensureEffects()
    const firstMatte = await manager.ensureLumaMatte()
    await manager.ensureScene3D()
    shadersDrawingAtLoss.set(first!.getDevice(), ['aa'])
    loseDevice({ reason: 'unknown', message: '' } as GPUDeviceLostInfo)
    // The manager lets a zero timeout pass after the loss before it drops its pipelines, so this
    // can't be checked at once.
    await vi.waitFor(() => expect(manager.effects).toBeNull())
    expect(manager.lostDevice).toEqual({ reason: 'unknown', hashes: ['aa'] })
    expect(lease.release).toHaveBeenCalledOnce()
    // Must come before the next matte: until the reset is taken, `ensureEffects` opens no new
    // chain.
    expect([manager.takeReset(), manager.takeReset()]).toEqual([true, false])

    const matte = await manager.ensureLumaMatte()
    expect(matte).not.toBe(firstMatte)
    expect(pixelAt(matte!.render(testCanvas('#ffffff'), false)!)[3]).toBe(255)
    expect(openEffects).toHaveBeenCalledTimes(2)
    manager.dispose()
  })

  it('tells once of a device that went away before the frames were read', async () => {
    const { manager } = openManager(async () => standInEngine())
    await manager.ensureEffects()
    await manager.confirmFrames()
    loseDevice({ reason: 'unknown', message: '' } as GPUDeviceLostInfo)
    // Needs no wait before it, as `confirmFrames` itself awaits the device watch. It also takes
    // the reset, so the next `ensureEffects` can open a new chain.
    await expect(manager.confirmFrames()).rejects.toMatchObject({ code: 'device_lost' })
    expect(manager.effects).toBeNull()
    await manager.ensureEffects()
    await manager.confirmFrames()
    manager.dispose()
  })

  it('tells once of work that the GPU refused', async () => {
    const { manager } = openManager(async () => standInEngine())
    await manager.ensureEffects()
    // The fixture's handler would pass the coming error to `reportError` and fail the run.
    device.onuncapturederror = null
    // A usage of 0 is invalid, which WebGPU reports on the device instead of throwing here.
    device.createTexture({ size: [1, 1], format: 'rgba8unorm', usage: 0 })
    await expect(manager.confirmFrames()).rejects.toThrow('could not draw all of the picture')
    await manager.confirmFrames()
    manager.dispose()
  })

  it('destroys an effect chain that arrives after it was disposed', async () => {
    const engine = standInEngine()
    const { manager } = openManager(async () => engine)
    const opening = manager.ensureEffects()
    // The chain is still on its way, so `dispose` finds none to destroy; `openEffects` does it on
    // arrival.
    manager.dispose()
    expect(await opening).toBeNull()
    expect(engine.destroy).toHaveBeenCalledOnce()
  })

  it('configures an output again only for another size or colour space, also when that failed', async () => {
    const engine = standInEngine()
    const { manager } = openManager(async () => engine)
    await manager.ensureEffects()
    const output = manager.ensureCompositeOutput(32, 18)!
    expect(manager.ensureCompositeOutput(32, 18)?.canvas).toBe(output.canvas)
    expect(engine.configureCanvas).toHaveBeenCalledTimes(1)
    expect(manager.ensureCompositeOutput(32, 18, 'display-p3')?.canvas).toBe(output.canvas)
    engine.configureCanvas.mockReturnValueOnce(null)
    expect(manager.ensureCompositeOutput(64, 36)).toBeNull()
    expect(manager.ensureCompositeOutput(64, 36)).toBeNull()
    // The three are 32 × 18 in sRGB, the same in Display P3, and the first 64 × 36. The second 64
    // × 36 meets the failed attempt with equal settings and gives null without another try.
    expect(engine.configureCanvas).toHaveBeenCalledTimes(3)
    expect(manager.ensureCompositeOutput(32, 18)).not.toBeNull()
    expect(manager.ensureCompositeOutput(20_000, 18)).toBeNull()
    manager.dispose()
  })
})
