import { memo, useState } from 'react'
import type { EffectValues } from '@/document/records'
import type { LibraryShader } from '@/gpu/records'
import { compileShaderEffect, offerTransition } from '@/gpu/shaders/custom-shaders'
import { shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { EffectPicture } from '../presets/effect-picture'
import { MotionStrip } from '../presets/motion-strip'
import { PresetPreview } from '../presets/preset-preview'
import { TextMotionPicture, TextStylePicture } from '../presets/text-preset-tiles'
import { TransitionPreview } from '../presets/transition-preview'
import type { EntryPicture } from './library-entry'
import { ShapeGlyph } from './shape-glyph'

interface EntryPreviewProps {
  id: string
  picture: EntryPicture
  /** Under the pointer or focused. */
  active: boolean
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
