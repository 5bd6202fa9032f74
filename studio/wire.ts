/*
 * Fills the ports of the document, storage, audio, executor, render and export parts with
 * functions from elsewhere in the studio, and registers the tool handlers of conversation and
 * creation. It builds on `wireEdits` and has to run before a port is used. Much of what is large
 * or seldom needed sits behind a function that imports its module when called: such a port answers
 * with a promise, which rejects if the module cannot be loaded.
 */
import { followSoundLevels } from '@/audio/analysis/followed-levels'
import { deleteDerivedMedia } from '@/audio/decode/media-caches'
import { decodeMono } from '@/audio/decode/mono-samples'
import {
  conformedAudio,
  loadDecodedPreviewAudio,
  startBackgroundAudioConform,
} from '@/audio/decode/preview-audio'
import { measureSoundLevels } from '@/audio/decode/sound-levels'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { audioPorts } from '@/audio/ports'
import { conversationToolHandlers } from '@/conversation/agent-tools'
import { creationToolHandlers } from '@/creation/agent-tools'
import { documentPorts } from '@/document/load/ports'
import { editingPorts } from '@/editing/ports'
import { executorPorts } from '@/executor/core/ports'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { keepShaderQuarantine } from '@/gpu/shaders/stored-quarantine'
import { forgetVisionFailure, visionJobState } from '@/local-ai/vision/vision-states'
import { exportPorts } from '@/media/export/ports'
import { warmImportedAnimations } from '@/media/frames/animated-images'
import { framePorts } from '@/media/frames/ports'
import { proxyService, resolveProxyUrl } from '@/media/proxy/proxy-manager'
import { cancelMediaJobs } from '@/media/workers/media-jobs'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { createCompositionRenderer } from '@/render/frame/orchestrator'
import { drawCover } from '@/render/frame/stills'
import { renderPorts } from '@/render/ports'
import { MediaLibraryStore, mediaOfProject } from '@/storage/library/media-library-store'
import { resolveMediaUrls } from '@/storage/library/media-urls'
import { libraryPorts } from '@/storage/ports'
import { openWorkspaceScope } from '@/storage/session'
import { isSessionClosing } from '@/storage/session-switch'
import {
  copyProjectRecord,
  getProject,
  restoreLostProject,
  saveProjectCover,
  updateProject,
} from '@/storage/workspace/projects'
import { registerFontFace } from '@/text/fonts/project-faces'
import { readFontFile } from '@/text/fonts/read-font-file'
import { speechPorts } from '@/text/speech/ports'
import { wireEdits } from './wire-edits'

/** The one place that knows both sides of every port. Each page calls it before anything else. */
export function wireStudio(): void {
  // Has to come first: both set `libraryPorts.processMedia`, and the later one stays. The other
  // way round, the version that loads on demand would replace the direct one given below.
  wireEdits()
  // Adds to what `wireEdits` has put on this port, such as `resolveMediaUrl`; no name is given
  // twice.
  fill(documentPorts, {
    getProject,
    updateProject,
    restoreProject: restoreLostProject,
    copyProjectRecord,
    saveProjectCover,
    getMediaForProject: mediaOfProject,
    // The store is asked when the port is called, not while wiring, so the call meets its present
    // state.
    reloadMedia: () => MediaLibraryStore.getState().loadMediaItems(),
    // Not the private storage's, which is closed while the last changes are saved on leaving.
    currentWorkspaceScope: () => openWorkspaceScope(),
    isSessionClosing,
    drawCover,
  })
  fill(libraryPorts, {
    // Undefined for media that the library does not list.
    listedMedia: (mediaId) => MediaLibraryStore.getState().mediaById[mediaId],
    processMedia,
    generateThumbnail,
    proxyService,
    cancelMediaJobs,
    loadDecodedPreviewAudio,
    startBackgroundAudioConform,
    deleteDerivedMedia,
    readFontFile,
    registerFontFace,
    // With the 3D engine, which few projects need.
    renderModelThumbnail: async (...request) =>
      (await import('@/scene3d/pass/model-thumbnail')).renderModelThumbnail(...request),
    // The arguments pass through unchanged, and their types come from the port, so a changed
    // signature shows up here as a type error.
    renderLottieThumbnail: async (...request) =>
      (await import('@/media/workers/lottie-thumbnail')).renderLottieThumbnail(...request),
  })
  // `mediaAlpha`, set by `wireEdits` on the same object, stays.
  fill(framePorts, { resolveProxyUrl })
  registerToolHandlers(conversationToolHandlers)
  registerToolHandlers(creationToolHandlers)
  warmImportedAnimations()
  keepShaderQuarantine()
  fill(audioPorts, { resolveMediaUrls })
  fill(speechPorts, {
    decodeMono,
    soundLevels: measureSoundLevels,
    conformedAudio,
    // The models come with the first sound that is to be heard.
    speechRecognizer: {
      // The caller gets an object at once, although the recognizer still has to be loaded.
      // `transcribe` therefore only keeps the request; `collect` imports the module, starts the
      // transcription and gathers the result. Without `collect` nothing starts, and calling it
      // twice transcribes twice.
      transcribe: (...request) => ({
        collect: async () =>
          (await import('@/local-ai/speech/speech-recognizer')).speechRecognizer
            .transcribe(...request)
            .collect(),
      }),
    },
    classifyAudio: async (...request) =>
      (await import('@/local-ai/speech/audio-classifier')).classifyAudio(...request),
  })
  fill(executorPorts, {
    // A module is fetched at the first call only; later calls get the one already loaded. Entries
    // that name the same path, such as the two for tracks, share it.
    readStillPicture: async (...request) =>
      (await import('@/local-ai/vision/still-pictures')).readStillPicture(...request),
    analyzeProjectMedia: async (...request) =>
      (await import('@/local-ai/media-analysis')).analyzeProjectMedia(...request),
    offerLocalModels: async () => (await import('@/local-ai/models/setup')).offerLocalModels(),
    queryEmbeddings: async (...query) =>
      (await import('@/local-ai/search/embeddings')).queryEmbeddings(...query),
    awaitAppleVisionResult: async (...job) =>
      (await import('@/local-ai/vision/apple-vision')).awaitAppleVisionResult(...job),
    trackMotion: async (request) => (await import('@/local-ai/vision/tracks')).trackMotion(request),
    trackEveryFace: async (request) => (await import('@/local-ai/vision/tracks')).trackEveryFace(request),
    reframeClip: async (request) => (await import('@/local-ai/vision/reframe')).reframeClip(request),
    reframeClips: async (request) => (await import('@/local-ai/vision/reframe')).reframeClips(request),
    zoomOnCursor: async (request) => (await import('@/local-ai/vision/cursor-zoom')).zoomOnCursor(request),
    findEyes: async (request) => (await import('@/local-ai/vision/tracks-eyes')).findEyes(request),
    visionJobState,
    forgetVisionFailure,
    // The two entries before this one are imported directly and need no module loaded first; from
    // here on one is awaited again.
    matteJobStatus: async (...job) => (await import('@/local-ai/vision/vision-jobs')).matteJobStatus(...job),
    // Passes on just the text of the problem, and null instead of undefined when there is none.
    objectMatteProblem: async () =>
      (await import('@/local-ai/models/available-models')).modelProblem('segmentation', 'SAM 2.1')?.message ??
      null,
    segmentCandidates: async (...click) =>
      (await import('@/local-ai/vision/segmentation')).segmentCandidates(...click),
    // The names differ on the two sides: the port's `planPrices` is `loadPlanPrices` in its
    // module.
    planPrices: async (plan) => (await import('@/creation/planner/plan-prices')).loadPlanPrices(plan),
  })
  fill(editingPorts, { followSoundLevels })
  fill(renderPorts, {
    getGraphicFrame: async (request) =>
      (await import('@/creation/graphics/graphic-frames')).getGraphicFrame(request),
  })
  fill(exportPorts, {
    createCompositionRenderer,
    canvasAudio,
    openStoredScene: async (...request) =>
      (await import('@/creation/graphics/graphic-session')).openStoredScene(...request),
    loudnessTarget: (choice) => LOUDNESS_TARGETS[choice],
    // The URL is written out inside `new Worker` because bundlers find worker files by this very
    // form; with the path in a variable the worker could be missing from the build. Each call
    // starts another worker, and as none is kept here, ending it falls to the caller.
    createWorker: () =>
      new Worker(new URL('./render/frame/export-render.worker.ts', import.meta.url), { type: 'module' }),
  })
}

/**
 * `Partial` lets a port be filled in several steps, as `documentPorts` is. The price is that the
 * compiler checks the type of each function given but does not notice one left out. With a name
 * given twice, the later function counts.
 */
function fill<Ports extends object>(ports: Ports, functions: Partial<Ports>): void {
  Object.assign(ports, functions)
}
