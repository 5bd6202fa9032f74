import { moveClipMarkers, resyncTrackFollowers } from '@/animation/follow/track-follow'
import { animationPorts } from '@/animation/ports'
import { refreshDecodeTextChanges, refreshPresetExits } from '@/animation/presets/follow-ups'
import { deleteDerivedMedia } from '@/audio/decode/media-caches'
import { loadDecodedPreviewAudio, startBackgroundAudioConform } from '@/audio/decode/preview-audio'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { audioPorts } from '@/audio/ports'
import { registerEditFollowUp } from '@/document/core/history'
import { documentPorts } from '@/document/load/ports'
import { editingPorts } from '@/editing/ports'
import { resyncGroupStates } from '@/editing/structure/groups'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { exportPorts } from '@/media/export/ports'
import { warmImportedAnimations } from '@/media/frames/animated-images'
import { framePorts } from '@/media/frames/ports'
import { proxyService, resolveProxyUrl } from '@/media/proxy/proxy-manager'
import { cancelMediaJobs } from '@/media/workers/media-jobs'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { createCompositionRenderer } from '@/render/frame/orchestrator'
import { drawCover } from '@/render/frame/stills'
import { parentReference3DAt, rebaseLayerKeys } from '@/scene3d/commands/layer-keys'
import { makeCompositionScene3D } from '@/scene3d/placement/scene-route'
import { mediaAlphaSettings } from '@/storage/library/media-library-store'
import { getMediaIdByUrl, resolveMediaUrl, resolveMediaUrls } from '@/storage/library/media-urls'
import { libraryPorts } from '@/storage/ports'
import { isSessionClosing } from '@/storage/session-switch'
import { getMediaForProject } from '@/storage/workspace/media-records'
import { getProject, saveProjectCover, updateProject } from '@/storage/workspace/projects'
import { currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import { registerFontFace } from '@/text/fonts/project-faces'
import { fitTextItemBox } from '@/text/layout/item-text'

/** The one place that knows both sides of every port. Each page calls it before anything else. */
export function wireStudio(): void {
  registerBuiltInEffects()
  registerEditFollowUp('preset-exits', refreshPresetExits)
  registerEditFollowUp('group-states', resyncGroupStates)
  registerEditFollowUp('track-followers', resyncTrackFollowers)
  registerEditFollowUp('clip-markers', moveClipMarkers)
  registerEditFollowUp('text-animations', refreshDecodeTextChanges)
  fill(documentPorts, {
    getProject,
    updateProject,
    saveProjectCover,
    getMediaForProject,
    resolveMediaUrl,
    getMediaIdByUrl,
    currentWorkspaceScope,
    isSessionClosing,
    mediaAlphaSettings,
    drawCover,
  })
  fill(animationPorts, { fitTextItemBox })
  fill(editingPorts, { rebaseLayerKeys, parentReference3DAt, makeCompositionScene3D })
  fill(libraryPorts, {
    processMedia,
    generateThumbnail,
    proxyService,
    cancelMediaJobs,
    loadDecodedPreviewAudio,
    startBackgroundAudioConform,
    deleteDerivedMedia,
    registerFontFace,
    // With the 3D engine, which few projects need.
    renderModelThumbnail: async (...request) =>
      (await import('@/scene3d/pass/model-thumbnail')).renderModelThumbnail(...request),
    renderLottieThumbnail: async (...request) =>
      (await import('@/media/workers/lottie-thumbnail')).renderLottieThumbnail(...request),
  })
  fill(framePorts, { resolveProxyUrl })
  warmImportedAnimations()
  fill(audioPorts, { resolveMediaUrls })
  fill(exportPorts, {
    createCompositionRenderer,
    canvasAudio,
    loudnessTarget: (choice) => LOUDNESS_TARGETS[choice],
    createWorker: () =>
      new Worker(new URL('./render/frame/export-render.worker.ts', import.meta.url), { type: 'module' }),
  })
}

function fill<Ports extends object>(ports: Ports, functions: Partial<Ports>): void {
  Object.assign(ports, functions)
}
