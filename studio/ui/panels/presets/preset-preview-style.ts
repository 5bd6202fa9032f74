/*
 * Turns the thumbnail record of a preset into custom properties, outline poses and a ramp name for
 * its card. An enter or exit passes its pose through movingStyle, which answers with two outlines
 * or, where the pose leaves the card in place, with a ramp. A flash gets a ramp alone, and the
 * looping motions take fixed outlines from a table. Poses become variables in poseVariables, under
 * the prefix from, to, far or near.
 */
import type { PresetThumbnail, ThumbnailPose } from '@/animation/presets/records'

type Looping = Exclude<PresetThumbnail['motion'], 'enter' | 'exit' | 'flash'>
type Ghosts = { far: ThumbnailPose; near: ThumbnailPose }

export interface PresetPreviewStyle {
  /** Style variables of the card. */
  variables: Record<string, string>
  /** Outlines that tell where the card comes from or goes. */
  ghosts: Ghosts | null
  /**
   * Given only where ghosts is null, so a card has either outlines or a ramp.
   */
  ramp: 'in' | 'out' | 'blink' | null
}

const EASES: Record<NonNullable<Extract<PresetThumbnail, { motion: 'enter' }>['ease']>, string> = {
  smooth: 'cubic-bezier(0.22, 1, 0.36, 1)',
  overshoot: 'cubic-bezier(0.34, 1.56, 0.64, 1)',
  bounce: 'linear(0, 0.06, 0.25, 0.56, 1 36%, 0.81, 0.75, 0.81, 1 73%, 0.95, 0.94, 1)',
  linear: 'linear',
}

/**
 * The key type leaves out enter, exit and flash, so a new motion in the records doesn't compile
 * until it has outlines here.
 */
const LOOP_GHOSTS: Record<Looping, Ghosts> = {
  pulse: { far: { scale: 1.35 }, near: { scale: 1.17 } },
  shake: { far: { x: -0.2 }, near: { x: 0.2 } },
  wobble: { far: { rotate: -13 }, near: { rotate: 13 } },
  drift: { far: { x: -0.14, y: 0.1, rotate: -4 }, near: { x: 0.12, y: -0.1, rotate: 4 } },
  sway: { far: { rotate: -9 }, near: { rotate: 9 } },
  breathe: { far: { scale: 1.24 }, near: { scale: 1.12 } },
  spin: { far: { rotate: 60 }, near: { rotate: 30 } },
  jitter: { far: { x: -0.07, y: 0.06, rotate: -3 }, near: { x: 0.06, y: -0.07, rotate: 3 } },
}

/** How far the near outline has come on its way. */
const NEAR_SHARE = 0.5

/** How the small card of a preset looks at rest and what its motion starts from. */
export function presetPreviewStyle(thumbnail: PresetThumbnail): PresetPreviewStyle {
  switch (thumbnail.motion) {
    case 'enter': {
      const { from, ease } = thumbnail
      const moving = movingStyle(poseVariables('from', from), from, 'in')
      return ease ? { ...moving, variables: { ...moving.variables, '--mpv-ease': EASES[ease] } } : moving
    }
    case 'exit':
      return movingStyle(poseVariables('to', thumbnail.to), thumbnail.to, 'out')
    case 'flash':
      return { variables: {}, ghosts: null, ramp: 'blink' }
    default: {
      const ghosts = LOOP_GHOSTS[thumbnail.motion]
      return { variables: ghostVariables(ghosts), ghosts, ramp: null }
    }
  }
}

function movingStyle(
  variables: Record<string, string>,
  pose: ThumbnailPose,
  ramp: 'in' | 'out',
): PresetPreviewStyle {
  const { x = 0, y = 0, rotate = 0, scale = 1 } = pose
  // Opacity isn't asked about: a pose of { opacity: 0 } alone has no other place to outline and
  // keeps the ramp.
  if (x === 0 && y === 0 && rotate === 0 && scale === 1) return { variables, ghosts: null, ramp }
  // Scale is halved around its rest value of 1, the others around 0: a scale of 0.5 gives 0.75, an
  // x of -1 gives -0.5.
  const near = {
    x: NEAR_SHARE * x,
    y: NEAR_SHARE * y,
    rotate: NEAR_SHARE * rotate,
    scale: 1 + NEAR_SHARE * (scale - 1),
  }
  const ghosts = { far: pose, near }
  return { variables: { ...variables, ...ghostVariables(ghosts) }, ghosts, ramp: null }
}

function ghostVariables({ far, near }: Ghosts): Record<string, string> {
  // Outlines take only the place of a pose. Its opacity may be 0, so it is dropped here rather
  // than handed on.
  const { '--mpv-far-opacity': _far, ...farPlace } = poseVariables('far', far)
  const { '--mpv-near-opacity': _near, ...nearPlace } = poseVariables('near', near)
  return { ...farPlace, ...nearPlace }
}

function poseVariables(name: string, pose: ThumbnailPose): Record<string, string> {
  // Missing values fall back to rest, so all five variables are set each time.
  const { x = 0, y = 0, rotate = 0, scale = 1, opacity = 1 } = pose
  return {
    [`--mpv-${name}-x`]: `${100 * x}%`,
    [`--mpv-${name}-y`]: `${100 * y}%`,
    [`--mpv-${name}-rotate`]: `${rotate}deg`,
    [`--mpv-${name}-scale`]: String(scale),
    [`--mpv-${name}-opacity`]: String(opacity),
  }
}
