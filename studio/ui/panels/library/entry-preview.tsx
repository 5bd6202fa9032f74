/*
 * Chooses the picture of a library tile by the `kind` of its `EntryPicture` and passes `active` on
 * to those that can move. Shapes are drawn with plain CSS, by size and radius or by a clip path. A
 * library shader is a special case: it is compiled and offered under an id of its own while its
 * tile is active, and the ordinary transition preview then plays it by that id.
 */
import { type CSSProperties, memo, useState } from 'react'
import type { EffectValues, ShapeType } from '@/document/records'
import type { LibraryShader } from '@/gpu/records'
import { compileShaderEffect, offerTransition } from '@/gpu/shaders/custom-shaders'
import { shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { EffectPicture } from '../presets/effect-picture'
import { MotionStrip } from '../presets/motion-strip'
import { PresetPreview } from '../presets/preset-preview'
import { TextMotionPicture, TextStylePicture } from '../presets/text-preset-tiles'
import { TransitionPreview } from '../presets/transition-preview'
import type { EntryPicture } from './library-entry'

interface EntryPreviewProps {
  id: string
  picture: EntryPicture
  /** Under the pointer or focused. */
  active: boolean
}

/**
 * Percentages follow the size of the box, but `path()` counts in pixels. The outlines of `path`
 * and `heart` therefore fit the 36 by 36 box of `ShapeGlyph` and would not grow with it.
 */
const OUTLINES: Partial<Record<ShapeType, string>> = {
  triangle: 'polygon(50% 4%, 100% 96%, 0 96%)',
  star: 'polygon(50% 0, 62% 35%, 98% 35%, 69% 57%, 79% 91%, 50% 70%, 21% 91%, 31% 57%, 2% 35%, 38% 35%)',
  polygon: 'polygon(25% 6%, 75% 6%, 100% 50%, 75% 94%, 25% 94%, 0 50%)',
  path: "path('M3 27C-1 14 8 2 18 5C26 7 25 14 31 17C38 20 34 33 24 33C17 33 7 37 3 27Z')",
  heart:
    "path('M18 33C7 25 1 19 1 11.5C1 6 5 2.5 9.5 2.5C13 2.5 16.3 4.5 18 8C19.7 4.5 23 2.5 26.5 2.5C31 2.5 35 6 35 11.5C35 19 29 25 18 33Z')",
}

/**
 * Types listed here are drawn by size and radius alone; `ShapeGlyph` looks here first and then
 * ignores `OUTLINES`.
 */
const ROUND_SIZES: Partial<Record<ShapeType, CSSProperties>> = {
  rectangle: { width: 36, height: 28, borderRadius: 3 },
  circle: { width: 32, height: 32, borderRadius: '50%' },
  ellipse: { width: 40, height: 24, borderRadius: '50%' },
}

/** Shows what an entry does; it moves while its tile is active. */
export const EntryPreview = memo(function EntryPreview({ id, picture, active }: EntryPreviewProps) {
  switch (picture.kind) {
    case 'text-style':
      return <TextStylePicture presetId={picture.presetId} />
    case 'shape':
      return picture.fill ? (
        <span className="quobrix-fill-sample" data-fill={picture.fill} />
      ) : (
        <ShapeGlyph type={picture.shapeType} />
      )
    case 'effects':
      return <EffectPicture name={id} effects={picture.effects} active={active} />
    case 'transition': {
      // The remaining fields are spread as props, so `kind` is taken off first.
      const { kind: _kind, ...transition } = picture
      return <TransitionPreview {...transition} active={active} />
    }
    case 'text-motion':
      return <TextMotionPicture preset={picture.preset} active={active} />
    case 'motion':
      return <PresetPreview thumbnail={picture.thumbnail} active={active} />
    case 'saved-motion':
      return <MotionStrip motion={picture.motion} angle={picture.angle} active={active} />
    case 'file':
      return (
        <>
          <img src={picture.src} alt="" loading="lazy" draggable={false} />
          {active && picture.transition && <LibraryTransition shader={picture.transition} />}
        </>
      )
  }
})

function LibraryTransition({ shader }: { shader: LibraryShader }) {
  const shaderId = `library:${shader.id}`
  // The initializer runs during the first render, before the child below renders, so the shader
  // has been offered by the time the preview asks for its id. An effect would come after the
  // child's render. Later renders don't repeat it, so another shader needs a new mount.
  useState(() => offerTransition(compileShaderEffect(shaderFromLibraryEntry(shader, shaderId))))
  return (
    <TransitionPreview
      presentationId="shader"
      shaderId={shaderId}
      shaderValues={shader.preview as EffectValues}
      active
    />
  )
}

function ShapeGlyph({ type }: { type: ShapeType }) {
  // A type in neither table gets an undefined clip path and shows as a full square.
  const style = ROUND_SIZES[type] ?? { width: 36, height: 36, clipPath: OUTLINES[type] }
  return <span className="quobrix-shape-glyph" style={style} />
}
