/*
 * Connects what editing needs at run time: built-in effects, follow-ups to edits, and ports, which
 * are shared objects whose functions are filled in here. `wireStudio` runs this first and then
 * adds to the same ports, in one case replacing a function.
 */
import { moveClipMarkers, resyncTrackFollowers } from '@/animation/follow/track-follow'
import { animationPorts } from '@/animation/ports'
import { refreshDecodeTextChanges, refreshPresetExits } from '@/animation/presets/follow-ups'
import { registerEditFollowUp } from '@/document/core/history'
import { ShadersStore } from '@/document/core/shaders-store'
import { documentPorts } from '@/document/load/ports'
import type { CustomShaderDefinition } from '@/document/records'
import { handBondsOfRemoved } from '@/editing/clips/layer-bonds'
import { layMarkedEdits } from '@/editing/clips/marked-edits'
import { surroundingsOfOpenTimeline } from '@/editing/keys/evaluation-context'
import { editingPorts } from '@/editing/ports'
import { resyncGroupStates } from '@/editing/structure/groups'
import { layOutChangedGroups } from '@/editing/structure/laid-out-groups'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { framePorts } from '@/media/frames/ports'
import { parentReference3DAt, rebaseLayerKeys } from '@/scene3d/commands/layer-keys'
import { makeCompositionScene3D } from '@/scene3d/placement/scene-route'
import { mediaAlphaSettings } from '@/storage/library/media-library-store'
import { isSilentMedia } from '@/storage/library/media-lookup'
import { getMediaIdByUrl, resolveMediaUrl } from '@/storage/library/media-urls'
import { libraryPorts } from '@/storage/ports'
import { syncCaptionsWithClips } from '@/text/captions/follow-clips'
import { keepSubtitlesOnFilm } from '@/text/captions/imported-subtitles'
import { fitTextItemBox } from '@/text/layout/item-text'

/** The part of the studio that edits and imports need: most commands end without the rest. */
export function wireEdits(): void {
  registerBuiltInEffects()
  // A subscription tells only of later changes, so it has to stand before a project's shaders are
  // loaded.
  ShadersStore.subscribe(followShaders)
  // The history is handed these functions under a name each, and so need not import captions,
  // groups or animation for them.
  registerEditFollowUp('marked-edits', layMarkedEdits)
  registerEditFollowUp('caption-clips', syncCaptionsWithClips)
  registerEditFollowUp('imported-subtitles', keepSubtitlesOnFilm)
  registerEditFollowUp('removed-pieces', handBondsOfRemoved)
  registerEditFollowUp('preset-exits', refreshPresetExits)
  registerEditFollowUp('group-layouts', layOutChangedGroups)
  registerEditFollowUp('group-states', resyncGroupStates)
  registerEditFollowUp('clip-markers', moveClipMarkers)
  registerEditFollowUp('track-followers', resyncTrackFollowers)
  registerEditFollowUp('text-animations', refreshDecodeTextChanges)
  // Written into the existing object, because the modules that imported it hold that same object;
  // a new one would not reach them.
  Object.assign(animationPorts, { fitTextItemBox, surroundingsOfOpenTimeline })
  Object.assign(editingPorts, { rebaseLayerKeys, parentReference3DAt, makeCompositionScene3D })
  Object.assign(documentPorts, { resolveMediaUrl, getMediaIdByUrl, isSilentMedia, mediaAlphaSettings })
  // The settings are read at each call, so a change counts from the next question on. Media
  // without a setting gives undefined.
  framePorts.mediaAlpha = (mediaId) => mediaAlphaSettings.read()[mediaId]
  // The processor is loaded at the first call, which keeps it out of pages that only edit.
  // `wireStudio` puts the directly imported `processMedia` in its place.
  libraryPorts.processMedia = async (...request) =>
    (await import('@/media/workers/media-processor')).processMedia(...request)
}

/**
 * Runs at each change of the store and passes on the whole list, not the difference.
 */
function followShaders({ shaders }: { shaders: CustomShaderDefinition[] }): void {
  syncCustomShaders(shaders)
}
