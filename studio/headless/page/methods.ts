/*
 * Puts the functions that callers of the page can use into one object, `harnessMethods`. Some are
 * bound directly, while those made by `drawn` wait for the drawing module and then hand their
 * input to its method of the same name. The editing tools go through `loadTools`, which also waits
 * for the drawing, and others import their own module when they are called. Whatever needs the
 * drawing shares the promise in `drawing`, so it is opened once, however many calls come together.
 */
import { decodeBase64 } from '@/base/base64'
import { checkFontFile } from '@/storage/library/project-fonts'
import type { HarnessApi } from '../records'
import { checkProject, commitProject, createProject, normalizeProject } from './documents'
import { downloadUrl, redownload } from './downloads'
import type { openDrawingMethods } from './drawing-methods'
import { applyEdits } from './edit-operations'
import { probeMedia } from './media-probe'
import { awaitProgress } from './progress'
import { hasLostGpu } from './steady-gpu'
import { subjectMatteKeys } from './subject-mattes'

type DrawingMethods = ReturnType<typeof openDrawingMethods>

/**
 * Keeps the promise rather than the methods: it is set before anything is awaited, so a second
 * call during the import joins the first.
 */
let drawing: Promise<DrawingMethods> | undefined

/** Renderer, decoders and encoders are most of the studio, and many calls end without them. */
export function loadDrawing(): Promise<DrawingMethods> {
  drawing ??= import('./drawing-methods').then((module) => module.openDrawingMethods())
  return drawing
}

/** For a page that nobody has called yet. */
export async function getReadyAhead(): Promise<void> {
  // An earlier call has already begun the loading, so a late warm-up leaves everything to it.
  if (drawing) return
  await loadDrawing()
  const { getReadyToRender } = await import('./render-project')
  // With `video` the GPU device is asked for along with the export worker; another mode would
  // start the worker alone.
  getReadyToRender({ mode: 'video' })
}

export const harnessMethods: HarnessApi = {
  ready: true,
  createProject,
  normalizeProject,
  commitProject,
  checkProject,
  applyEdits,
  editProject: applyEdits,
  describeSchema: async (topic) => (await import('./describe-schema')).describeSchema(topic),
  subjectMatteKeys,
  downloadUrl,
  redownload,
  probeMedia,
  hasLostGpu,
  awaitProgress,

  projectSnapshot: drawn('projectSnapshot'),
  frameImage: drawn('frameImage'),
  soloRender: drawn('soloRender'),
  filmstrip: drawn('filmstrip'),
  layoutReport: drawn('layoutReport'),
  dumpLayout: drawn('dumpLayout'),
  verifyProject: drawn('verifyProject'),
  renderProject: drawn('renderProject'),
  grabFrame: drawn('grabFrame'),

  editShader: async (input) => (await loadTools()).editShader(input),
  setGraphicInputs: async (input) => (await loadTools()).setGraphicInputs(input),
  setHtmlPaint: async (input) => (await loadTools()).setHtmlPaint(input),
  editorTool: async (input) => (await loadTools()).editorTool(input),
  // `tool` stands after the spread, so it wins over any `tool` in the input.
  placeAudio: async (input) => (await loadTools()).editorTool({ ...input, tool: 'place_audio' }),
  fitMusic: async (input) => (await loadTools()).editorTool({ ...input, tool: 'fit_music' }),
  makeMusic: async (input) => (await loadTools()).makeMusic(input),
  runScript: async (input) => (await import('./scene-scripts')).runScript(input),
  regenerateRecipe: async (input) => (await import('./scene-scripts')).regenerateRecipe(input),
  composeTranscript: async (input) => (await import('./compose-transcript')).composeTranscript(input),
  addCaptions: async (input) => (await import('./add-captions')).addCaptions(input),
  cleanSpeech: drawn('cleanSpeech'),
  describeVoices: async () => (await import('./describe-voices')).describeVoices(),
  compareReference: drawn('compareReference'),
  checkFontFile: async ({ url, fileName, fonts }) => {
    await loadDrawing()
    return checkFontFile(decodeBase64(url).buffer, fileName, fonts)
  },
}

/** They draw and decode like the rest, and the drawing brings the ports that they fill. */
async function loadTools() {
  // Has to finish before the import below starts, as the tools count on the ports being there.
  await loadDrawing()
  return import('./tool-edits')
}

/**
 * The method is looked up by name at call time, so building `harnessMethods` loads nothing. The
 * casts are needed because the inputs differ from method to method; `keyof` still catches a
 * misspelt name. Just one argument is passed on.
 */
function drawn<Name extends keyof DrawingMethods>(name: Name): DrawingMethods[Name] {
  const method = async (input: never) => ((await loadDrawing())[name] as (input: never) => unknown)(input)
  return method as DrawingMethods[Name]
}
