import { wireStudio } from '@/wire'
import { cleanSpeech } from './clean-speech'
import { compareReference } from './compare-reference'
import { computeEffectBenchmark } from './compute-benchmark'
import {
  measureHdrSource,
  probeDecodedPixels,
  probePooledExtractorPixels,
  probePrewarmPixels,
  probeProxyPixels,
} from './decoding-probes'
import { expressionBenchmark, expressionChecks } from './expression-checks'
import { filmstrip } from './filmstrip'
import { gpuSelfChecks } from './gpu-checks'
import { checkLateFonts } from './late-fonts'
import { measureLayerInk } from './layer-ink'
import { dumpLayout } from './layout-dump'
import { layoutReport } from './layout-report'
import { lottieReaderChecks } from './lottie-checks'
import { projectSnapshot } from './project-snapshot'
import { probeRenderPixels, renderFrameHashes } from './render-probes'
import { renderProject } from './render-project'
import { renderScope } from './scope-picture'
import { wireServedMedia } from './served-media'
import { benchmarkShaderLibrary } from './shader-benchmark'
import { checkShaderDeviceLoss, shaderAdmissionProbe } from './shader-checks'
import { solidChecks } from './solid-checks'
import { soloRender } from './solo-render'
import { frameImage, grabFrame } from './stills'
import { transitionCanvasFrame, transitionPresetEasing } from './transition-checks'
import { verifyProject } from './verify-project'

/** The methods that draw or decode, with all of the studio behind them. */
export function openDrawingMethods() {
  wireStudio()
  wireServedMedia()
  return {
    projectSnapshot,
    frameImage,
    soloRender,
    filmstrip,
    layoutReport,
    dumpLayout,
    compareReference,
    verifyProject,
    renderProject,
    cleanSpeech,

    grabFrame,
    renderFrameHashes,
    probeRenderPixels,
    measureLayerInk,
    checkLateFonts,
    probeDecodedPixels,
    probePrewarmPixels,
    probeProxyPixels,
    probePooledExtractorPixels,
    measureHdrSource,
    expressionChecks,
    expressionBenchmark,
    lottieReaderChecks,
    solidChecks,
    transitionCanvasFrame,
    transitionPresetEasing,
    shaderAdmissionProbe,
    checkShaderDeviceLoss,
    benchmarkShaderLibrary,
    gpuSelfChecks,
    computeEffectBenchmark,
    renderScope,
  }
}
