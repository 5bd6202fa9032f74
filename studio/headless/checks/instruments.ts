/** Loaded as one piece, when the first of them is called. */
export { trackAttachBench } from './attachment-benchmark'
export { audioChecks } from './audio-checks'
export { checkCaptionPlacements } from './caption-checks'
export { computeEffectBenchmark } from './compute-benchmark'
export {
  measureHdrSource,
  probeDecodedPixels,
  probePooledExtractorPixels,
  probePrewarmPixels,
  probeProxyPixels,
} from './decoding-probes'
export { effectCatalog } from './effect-catalog'
export { runThreeBenchmark } from './engine-benchmark'
export { expressionBenchmark, expressionChecks } from './expression-checks'
export { finishingChecks } from './finishing-checks'
export { benchmarkGizmoMath } from './gizmo-benchmark'
export { gpuSelfChecks } from './gpu-checks'
export { benchmarkShaderImport } from './import-benchmark'
export { checkLateFonts } from './late-fonts'
export { measureLayerInk } from './layer-ink'
export { lightingReference } from './lighting-reference'
export { lottieReaderChecks } from './lottie-checks'
export { probeRenderPixels, renderFrameHashes } from './render-probes'
export { renderScope } from './scope-picture'
export { benchmarkShaderLibrary } from './shader-benchmark'
export { checkShaderDeviceLoss, shaderAdmissionProbe } from './shader-checks'
export { solidChecks } from './solid-checks'
export { tileChecks } from './tile-checks'
export { transitionCanvasFrame, transitionPresetEasing } from './transition-checks'
