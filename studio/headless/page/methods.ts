import type { FailureCode, HarnessApi, Refusal } from '../records'
import {
  measureHdrSource,
  probeDecodedPixels,
  probePooledExtractorPixels,
  probePrewarmPixels,
  probeProxyPixels,
} from './decoding-probes'
import { describeSchema } from './describe-schema'
import { checkProject, commitProject, createProject, normalizeProject } from './documents'
import { downloadUrl, redownload } from './downloads'
import { applyEdits } from './edit-operations'
import { effectCatalog } from './effect-catalog'
import { expressionBenchmark, expressionChecks } from './expression-checks'
import { filmstrip } from './filmstrip'
import { checkLateFonts } from './late-fonts'
import { measureLayerInk } from './layer-ink'
import { dumpLayout } from './layout-dump'
import { layoutReport } from './layout-report'
import { probeMedia } from './media-probe'
import { projectSnapshot } from './project-snapshot'
import { probeRenderPixels, renderFrameHashes } from './render-probes'
import { renderProject } from './render-project'
import { soloRender } from './solo-render'
import { frameImage, grabFrame } from './stills'
import { subjectMatteKeys } from './subject-mattes'
import { transitionCanvasFrame, transitionPresetEasing } from './transition-checks'
import { verifyProject } from './verify-project'

const studioChecks = {
  effectCatalog,
  expressionChecks,
  expressionBenchmark,
  transitionCanvasFrame,
  transitionPresetEasing,
}

export const harnessMethods: HarnessApi & typeof studioChecks = {
  ready: true,
  createProject,
  normalizeProject,
  commitProject,
  checkProject,
  applyEdits,
  editProject: applyEdits,
  describeSchema,
  projectSnapshot,
  frameImage,
  soloRender,
  filmstrip,
  layoutReport,
  dumpLayout,
  verifyProject,
  renderProject,
  subjectMatteKeys,
  downloadUrl,
  redownload,
  probeMedia,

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
  ...studioChecks,

  editShader: refuse('edit shaders'),
  setGraphicInputs: refuse('connect graphics'),
  setHtmlPaint: refuse('paint shapes with graphics'),
  editorTool: refuse("run the agent's tools"),
  placeAudio: refuse('align sounds'),
  fitMusic: refuse('fit music'),
  makeMusic: refuse('make music'),
  runScript: refuse('run scene scripts'),
  regenerateRecipe: refuse('rebuild recipes'),
  composeTranscript: refuse('compose transcripts'),
  addCaptions: refuse('add captions'),
  cleanSpeech: refuse('clean speech'),
  describeVoices: refuse('list voices'),
  compareReference: refuse('compare pictures'),
  checkFontFile: refuse('read font files'),
  runThreeBenchmark: fail('draw 3D scenes'),
}

/** For methods whose part of the studio does not come with the page yet. */
function refuse(work: string): () => Promise<Refusal> {
  const code: FailureCode = 'engine_failed'
  return async () => ({ ok: false, code, message: messageFor(work) })
}

function fail(work: string): () => Promise<never> {
  return async () => {
    throw new Error(messageFor(work))
  }
}

function messageFor(work: string): string {
  return `This version of the engine can't ${work}.`
}
