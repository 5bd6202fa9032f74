/*
 * Builds the scenes that the tile checks draw, each as a stage, a layer, a frame and the size to
 * show it at. `tileFamilies` maps the name of a family to its builder, and the count passed in
 * cuts the source lists before scenes are made, so one look or preset can give several tiles.
 * Stages and layers come from the helpers of the interface's own panels. The effects have to be
 * awaited, as their picture is encoded first.
 */
import type { TextPreset } from '@/animation/presets/records'
import { textPresets } from '@/animation/presets/text-presets'
import type { Rect, Size } from '@/base/geometry'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { CaptionPresentation, TimelineItem } from '@/document/records'
import { tileParams } from '@/effects/catalogue'
import { LOOK_EFFECT_TYPE, LOOKS } from '@/effects/color/looks'
import { captionRecipes } from '@/text/captions/recipes'
import { captionLookStage } from '@/ui/panels/captions/caption-look-stage'
import { effectPreviewStage, type PreviewedEffect } from '@/ui/panels/presets/effect-preview'
import { type PreviewStage, type StageLayer, TILE_PICTURE } from '@/ui/panels/presets/preview-stage'
import { REFERENCE_PLATE, referencePlate } from '@/ui/panels/presets/reference-plate'
import { textPresetPose } from '@/ui/panels/presets/text-preset-tiles'

/** A tile of the interface, at its size on the screen. */
export interface TileFixture extends Size {
  family: string
  name: string
  /** Null for a tile without one; the name when absent. */
  look?: string | null
  stage: PreviewStage
  layer: StageLayer
  frame: number
  /** Of the picture that the tile shows. */
  picture: Size
}

const CARD: Size = { width: 186, height: 112 }
const SWATCH: Size = { width: 142, height: 64 }
/** Parts of the captions' canvas in the shapes of their tiles. */
const CARD_RECT: Rect = { x: 400, y: 216, width: 480, height: 288 }
/**
 * Both parts are centred on (640, 360): 540 + 200 / 2 and 315 + 90 / 2 here, 400 + 480 / 2 and 216
 * + 288 / 2 for the card. Whoever changes a width or height must move x or y by half as much the
 * other way to keep that.
 */
const SWATCH_RECT: Rect = { x: 540, y: 315, width: 200, height: 90 }

const TEXT_TILE: Size = { width: 96, height: 36 }
/**
 * Four times the tile each way (384 / 96 and 144 / 36), and of the same 8:3 shape as the picture,
 * so nothing is stretched.
 */
const TEXT_STAGE: PreviewStage = { width: 384, height: 144, fps: 30, background: '#111311' }
const TEXT_PICTURE: Size = { width: 256, height: 96 }

const EFFECT_TILE: Size = { width: 148, height: 83 }
/** The library's: effects are made for films, not for tiles. */
const EFFECT_STAGE: Size = { width: 960, height: 540 }

/** Each takes the number of looks, presets or effects to show. */
export const tileFamilies: Readonly<
  Record<string, (count: number) => TileFixture[] | Promise<TileFixture[]>>
> = {
  captions: captionTileFixtures,
  'text-motion': textMotionTileFixtures,
  effects: effectTileFixtures,
}

function captionTileFixtures(count: number): TileFixture[] {
  // Three tiles for each recipe: a count of 2 gives 6. An infinite count takes the whole list.
  return captionRecipes.slice(0, count).flatMap(({ id }) => {
    const presentation: CaptionPresentation = { recipeId: id, recipeVersion: 1 }
    const swatch = { text: 'Style', rect: SWATCH_RECT }
    const motion = { caption: 'none', word: 'pop' }
    const scenes = [
      { family: 'caption-card', size: CARD, scene: { presentation, rect: CARD_RECT } },
      { family: 'caption-swatch', size: SWATCH, scene: { presentation, ...swatch } },
      {
        family: 'caption-motion',
        size: SWATCH,
        scene: { presentation: { ...presentation, motion }, ...swatch, rest: 'motion' as const },
      },
    ]
    return scenes.map(({ family, size, scene }) => {
      const { stage, layer, restFrame } = captionLookStage(scene)
      // The three tiles of a recipe share its id as their name, so only the family tells them
      // apart.
      return { family, name: id, ...size, stage, layer, frame: restFrame, picture: scene.rect }
    })
  })
}

function textMotionTileFixtures(count: number): TileFixture[] {
  const tile = { family: 'text-motion', ...TEXT_TILE, stage: TEXT_STAGE, picture: TEXT_PICTURE }
  const poseOf = (preset: TextPreset) => textPresetPose(preset, 'Hey', { ...TEXT_STAGE, fontSize: 60 })
  const { item } = poseOf(textPresets[0]!)
  // Spread over the item of the first preset, these take its motion away; without them the tile at
  // rest would carry that preset's animation.
  const still = {
    textMotion: undefined,
    textAnimators: undefined,
    textChanges: undefined,
    textCaret: undefined,
  }
  const moving = textPresets.slice(0, count).flatMap((preset) => {
    const { id } = preset
    const layer = poseOf(preset)
    // At 30 fps these are about 0.07 s and 1.97 s. Both tiles share one layer, and the frame in
    // the name keeps them apart: `a:b` gives `a-b-2` and `a-b-59`.
    return [2, 59].map((frame) => ({
      ...tile,
      layer,
      frame,
      look: id,
      name: `${id.replace(':', '-')}-${frame}`,
    }))
  })
  return [
    { ...tile, name: 'rest', layer: { item: { ...item, ...still } as TimelineItem }, frame: 0 },
    ...moving,
  ]
}

async function effectTileFixtures(count: number): Promise<TileFixture[]> {
  const plate = await referencePlate()?.convertToBlob({ type: 'image/png' })
  if (!plate) throw new Error('There is no picture to show effects on.')
  const address = URL.createObjectURL(plate)
  const fixture = (name: string, effects: readonly PreviewedEffect[]): TileFixture => {
    const { stage, processed } = effectPreviewStage(address, REFERENCE_PLATE, effects, EFFECT_STAGE)
    // The null is needed: an absent look would be replaced by the name.
    return {
      family: 'effects',
      name,
      look: null,
      ...EFFECT_TILE,
      stage,
      layer: processed,
      frame: 0,
      picture: TILE_PICTURE,
    }
  }
  // Custom effects go before the cut, so they don't use up the count.
  const effects = [...gpuEffectRegistry.values()].filter(({ custom }) => !custom)
  // The count holds for effects and looks separately, and the original comes on top: 3 gives up to
  // 7 tiles.
  return [
    fixture('original', []),
    ...effects
      .slice(0, count)
      .map((definition) =>
        fixture(definition.id, [{ gpuEffectType: definition.id, params: tileParams(definition) }]),
      ),
    ...LOOKS.slice(0, count).map(({ id, params }) =>
      fixture(`look-${id}`, [{ gpuEffectType: LOOK_EFFECT_TYPE, params }]),
    ),
  ]
}
