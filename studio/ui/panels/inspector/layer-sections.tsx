/*
 * Decides which inspector sections appear for the chosen layers, going by their types and a few
 * fields. The three exported components take the same list and return fragments, so a caller can
 * place each group where it wants. Some sections receive just the layers they suit, some need the
 * whole list to suit them, and those that edit one layer wait for onlyOf to yield it. Nothing is
 * edited or stored here; the sections do that with the items they are handed.
 */
import { CORNER_PINNABLE, LIT_LAYERS, STYLED } from '@quobrix/agent-core/catalogue/properties'
import { useMemo } from 'react'
import { onlyOf } from '@/base/list-entries'
import { isRecipeGroup } from '@/document/compositions/recipes'
import { isGroupController, isIn3D } from '@/document/core/item-rules'
import type { ImageItem, ShapeItem, TextItem, TimelineItem } from '@/document/records'
import { CornerPinSection } from './corner-pin-section'
import { CutOutSection } from './graphic/cut-out-section'
import { GraphicControlsSection } from './graphic/graphic-controls-section'
import { GraphicInputsSection } from './graphic/graphic-inputs-section'
import { GraphicPartsSection } from './graphic/graphic-parts-section'
import { ImageSourceSection } from './graphic/image-source-section'
import { LottieSections } from './graphic/lottie-sections'
import { GroupSection } from './group-section'
import { LayerStylesSection } from './layer-styles/layer-styles-section'
import { MasksSection } from './links/masks-section'
import { MatteSection } from './links/matte-section'
import { MotionTracksSection } from './links/motion-tracks-section'
import { PuppetSection } from './links/puppet-section'
import { RigSection } from './links/rig-section'
import { StabilizationSection } from './links/stabilization-section'
import { TrackFollowSection } from './links/track-follow-section'
import { RecipeSection } from './recipe-section'
import { CameraSection } from './scene3d/camera-section'
import { DepthSection } from './scene3d/depth-section'
import { ExtrusionSection } from './scene3d/extrusion-section'
import { LightSection } from './scene3d/light-section'
import { MaterialSection } from './scene3d/material-section'
import { ModelSection } from './scene3d/model-section'
import { Transform3DSection } from './scene3d/transform3d-section'
import { OperatorsSection } from './shape/operators-section'
import { ShapeSection } from './shape/shape-section'
import { TrimSection } from './shape/trim-section'

interface SectionsProps {
  items: readonly TimelineItem[]
}

/** What one kind of layer has. */
export function KindSections({ items }: SectionsProps) {
  // filter returns a new array on each run, so the memo keeps the sections' props the same until
  // items itself changes. The casts hold because each stands beside the type test that earns it.
  const { shapes, images } = useMemo(
    () => ({
      shapes: items.filter(({ type }) => type === 'shape') as ShapeItem[],
      images: items.filter(({ type }) => type === 'image') as ImageItem[],
    }),
    [items],
  )
  const only = onlyOf(items)
  // ShapeSection needs one shape among the items, while trim and operators need nothing but shapes
  // and no mask among them. Two shapes and a text give 2 against 3, so ShapeSection shows alone.
  return (
    <>
      {shapes.length > 0 && <ShapeSection shapes={shapes} />}
      {shapes.length === items.length && !shapes.some(({ isMask }) => isMask) && (
        <>
          <TrimSection shapes={shapes} />
          <OperatorsSection shapes={shapes} />
        </>
      )}
      {images.length > 0 && <ImageSourceSection items={images} />}
      {only && <OwnKindSections item={only} />}
    </>
  )
}

/**
 * The switch narrows item to one kind, which lets each section ask for its own item type. Shapes
 * and images end in the default branch because KindSections already serves them, several at a
 * time.
 */
function OwnKindSections({ item }: { item: TimelineItem }) {
  switch (item.type) {
    case 'graphic':
      return (
        <>
          <GraphicControlsSection item={item} />
          <GraphicPartsSection item={item} />
          <GraphicInputsSection item={item} />
        </>
      )
    case 'lottie':
      return <LottieSections item={item} />
    case 'video':
      return item.mediaId ? <CutOutSection item={item} /> : null
    case 'model':
      return <ModelSection item={item} />
    case 'camera':
      return <CameraSection item={item} />
    case 'light':
      return <LightSection item={item} />
    // The two tests are independent, so a controller can show both sections, one or neither. The
    // key makes React mount RecipeSection anew when another group is chosen, so local state does
    // not carry over.
    case 'controller':
      return (
        <>
          {isRecipeGroup(item) && <RecipeSection key={item.id} group={item} />}
          {isGroupController(item) && <GroupSection group={item} />}
        </>
      )
    default:
      return null
  }
}

/** How layers stand in space and what is drawn around them. */
export function SpaceAndStyleSections({ items }: SectionsProps) {
  // The groups overlap: a text in 3D is in in3D and extrudable, and also in lit and styled if the
  // catalogue lists its type. Being lit takes both the 3D test and a listed type.
  const groups = useMemo(
    () => ({
      in3D: items.filter(isIn3D),
      lit: items.filter((item) => isIn3D(item) && LIT_LAYERS.includes(item.type)),
      extrudable: items.filter(
        (item): item is TextItem | ShapeItem => item.type === 'text' || item.type === 'shape',
      ),
      styled: items.filter(({ type }) => STYLED.includes(type)),
    }),
    [items],
  )
  const { in3D, lit, extrudable, styled } = groups
  // Extrusion is the one section here that needs every item to fit: a text beside a video gives 1
  // against 2 and hides it. The others show for the part of the choice that fits and receive that
  // part alone.
  return (
    <>
      {in3D.length > 0 && <Transform3DSection items={in3D} />}
      {extrudable.length === items.length && <ExtrusionSection items={extrudable} />}
      {lit.length > 0 && <MaterialSection items={lit} />}
      {styled.length > 0 && <LayerStylesSection items={styled} />}
    </>
  )
}

/** How layers hang on others. */
export function LinkSections({ items }: SectionsProps) {
  const drawn = useMemo(() => items.filter(({ type }) => CORNER_PINNABLE.includes(type)), [items])
  const item = onlyOf(items)
  // Pins and mattes work on all drawn layers together, the rest on one layer that is not audio.
  // Masks and puppet also need that layer to be drawable, and the two video sections need a
  // mediaId. The key on StabilizationSection drops its local state when the layer changes.
  return (
    <>
      {drawn.length > 0 && <CornerPinSection items={drawn} />}
      {drawn.length > 0 && <MatteSection items={drawn} />}
      {item && item.type !== 'audio' && (
        <>
          <RigSection item={item} />
          {drawn.length > 0 && <MasksSection item={item} />}
          {drawn.length > 0 && <PuppetSection item={item} />}
          {item.type === 'video' && item.mediaId && (
            <>
              <StabilizationSection key={item.id} item={item} />
              <MotionTracksSection item={item} />
            </>
          )}
          <TrackFollowSection item={item} />
          <DepthSection item={item} />
        </>
      )}
    </>
  )
}
