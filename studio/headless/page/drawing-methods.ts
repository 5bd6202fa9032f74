import { wireStudio } from '@/wire'
import {
  measureHdrSource,
  probeDecodedPixels,
  probePooledExtractorPixels,
  probePrewarmPixels,
  probeProxyPixels,
} from './decoding-probes'
import { expressionBenchmark, expressionChecks } from './expression-checks'
import { filmstrip } from './filmstrip'
import { checkLateFonts } from './late-fonts'
import { measureLayerInk } from './layer-ink'
import { dumpLayout } from './layout-dump'
import { layoutReport } from './layout-report'
import { projectSnapshot } from './project-snapshot'
import { probeRenderPixels, renderFrameHashes } from './render-probes'
import { renderProject } from './render-project'
import { wireServedMedia } from './served-media'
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
    verifyProject,
    renderProject,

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
    transitionCanvasFrame,
    transitionPresetEasing,
  }
}
