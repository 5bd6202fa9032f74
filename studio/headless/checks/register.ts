/*
 * Puts a method for each instrument on `window.quobrix` without loading the instruments. A call
 * first waits for the drawing code, then imports the module that holds them and passes its input
 * on.
 */
import { withRefusals } from '../page/install'
import { loadDrawing } from '../page/methods'

/**
 * A type alone, which is erased, so naming the module here does not load it.
 */
type Instruments = typeof import('./instruments')

/** Each answers a promise, as its module is loaded first. */
type Registered = {
  [Name in keyof Instruments]: (
    ...input: Parameters<Instruments[Name]>
  ) => Promise<Awaited<ReturnType<Instruments[Name]>>>
}

/** Known before they are loaded. */
const NAMES: Record<keyof Instruments, true> = {
  audioChecks: true,
  benchmarkGizmoMath: true,
  benchmarkShaderImport: true,
  benchmarkShaderLibrary: true,
  checkCaptionPlacements: true,
  checkLateFonts: true,
  checkShaderDeviceLoss: true,
  computeEffectBenchmark: true,
  effectCatalog: true,
  expressionBenchmark: true,
  expressionChecks: true,
  finishingChecks: true,
  gpuSelfChecks: true,
  lightingReference: true,
  lottieReaderChecks: true,
  measureHdrSource: true,
  measureLayerInk: true,
  probeDecodedPixels: true,
  probePooledExtractorPixels: true,
  probePrewarmPixels: true,
  probeProxyPixels: true,
  probeRenderPixels: true,
  renderFrameHashes: true,
  renderScope: true,
  runThreeBenchmark: true,
  shaderAdmissionProbe: true,
  solidChecks: true,
  tileChecks: true,
  trackAttachBench: true,
  transitionCanvasFrame: true,
  transitionPresetEasing: true,
}

/** Adds the instruments to `window.quobrix`: tests and benchmarks call them, no command does. */
export function registerChecks(): Registered {
  // The names come from a record typed by the module's exports, so one that is missing or too many
  // there fails the type check.
  const methods = Object.keys(NAMES).map((name) => [
    name,
    (input: never) => run(name as keyof Instruments, input),
  ])
  const checks = withRefusals(Object.fromEntries(methods) as Registered)
  // Needs `window.quobrix` to exist already, as it is added to and not created.
  Object.assign(window.quobrix, checks)
  return checks
}

async function run(name: keyof Instruments, input: never): Promise<unknown> {
  await loadDrawing()
  // The module is evaluated once; later calls get the same one.
  return (await import('./instruments'))[name](input)
}
