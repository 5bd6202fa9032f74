/*
 * Turns the scene's stored settings into the request for the steps after drawing, with a default
 * for what is unset. Depth of field is asked of the scene resolver, the rest is read from the
 * settings. An effect without strength becomes null, which the run code also reads: without bloom
 * it borrows no glow canvas.
 */
import type { Scene3DSettings } from '@/document/records'
import type { DepthOfFieldRequest, FinishingSettings } from '../pass/records'
import type { Scene3DResolver } from '../placement/scene-resolver'
import { strengthOf } from './scene-runs'

/** Null when the scene is seen sharp. */
function depthOfFieldRequest(scene: Scene3DResolver): DepthOfFieldRequest | null {
  const settings = scene.depthOfField()
  if (!settings) return null
  const { focusDistance, aperture, blurLevel, highlightGain, highlightThreshold, highlightSaturation } =
    settings
  return {
    zoom: scene.camera.zoom,
    focusDistance,
    aperture,
    blurLevel,
    highlightGain,
    highlightThreshold,
    highlightSaturation,
    iris: {
      shape: settings.irisShape,
      rotation: settings.irisRotation,
      roundness: settings.irisRoundness,
      aspectRatio: settings.irisAspectRatio,
    },
    fringe: settings.irisDiffractionFringe,
  }
}

/** What happens to the drawn scene before it joins the picture. */
export function finishingSettings({
  settings,
  scene,
  renderScale = 1,
  colorBlending = 'srgb',
}: {
  settings: Scene3DSettings
  scene: Scene3DResolver
  renderScale?: number
  colorBlending?: 'linear' | 'srgb'
}): FinishingSettings {
  const occlusion = strengthOf(settings.ambientOcclusion)
  // Scaled below with the render size: the default 40 at a renderScale of 0.5 becomes 20. A stored
  // radius of 0 is kept, as ?? replaces just null and undefined.
  const reach = settings.ambientOcclusion?.radius ?? DEFAULT_OCCLUSION_RADIUS
  const intensity = strengthOf(settings.bloom)
  // These defaults count only while the intensity is above 0; otherwise bloom is null whatever
  // they say.
  const { threshold = 1, radius = 0.5 } = settings.bloom ?? {}
  return {
    dof: depthOfFieldRequest(scene),
    ambientOcclusion: occlusion > 0 ? { intensity: occlusion, radius: reach * renderScale } : null,
    bloom: intensity > 0 ? { intensity, threshold, radius } : null,
    toneMapping: settings.toneMapping ?? 'none',
    exposure: settings.exposure ?? 0,
    antialiasing: settings.antialiasing ?? 'msaa4',
    defaultLighting: settings.defaultLighting ?? 'studio',
    glowBlending: colorBlending,
  }
}

/** px. */
const DEFAULT_OCCLUSION_RADIUS = 40
