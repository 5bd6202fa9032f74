/*
 * Shows the example picture plain and with effects, and lets the wipe run between the two while
 * the tile is active. Both go through `DrawnPicture`, which keeps results by name, so different
 * effects need different names.
 */
import { useRef } from 'react'
import { useBeforeAfterWipe } from './before-after-wipe'
import { DrawnPicture } from './drawn-picture'
import { effectPreviewStage, type PreviewedEffect } from './effect-preview'
import { drawStage, TILE_PICTURE } from './preview-stage'
import { REFERENCE_PLATE, referencePlate } from './reference-plate'

/** Lengths of effects are made for films, not for tiles. */
const STAGE = { width: 960, height: 540 }

/** What effects do to the example picture; while it is active, beside the picture as it was. */
export function EffectPicture({
  name,
  effects,
  active,
}: {
  /** Stands for the effects. */
  name: string
  effects: readonly PreviewedEffect[]
  active: boolean
}) {
  const processed = useRef<HTMLSpanElement>(null)
  const divider = useRef<HTMLElement>(null)
  useBeforeAfterWipe(active, processed, divider)
  // The plain picture has one fixed name, so all tiles share a single drawing of it. The prefix
  // keeps effects that happen to be named `plate` apart from it.
  return (
    <span className="quobrix-wipe">
      <DrawnPicture name="plate" draw={plateFile} />
      <span ref={processed}>
        <DrawnPicture name={`effect ${name}`} draw={() => drawEffects(effects)} />
      </span>
      <i ref={divider} />
    </span>
  )
}

async function drawEffects(effects: readonly PreviewedEffect[]): Promise<Blob> {
  const { stage, processed } = effectPreviewStage(await plateAddress(), REFERENCE_PLATE, effects, STAGE)
  return drawStage(stage, processed, 0, TILE_PICTURE)
}

/**
 * Holds the promise, not the finished address, so calls that arrive while the first is still
 * encoding share one object URL instead of making more.
 */
let address: Promise<string> | undefined

function plateAddress(): Promise<string> {
  address ??= plateFile().then((file) => URL.createObjectURL(file))
  return address
}

async function plateFile(): Promise<Blob> {
  const plate = referencePlate()
  if (!plate) throw new Error('There is no picture to show effects on')
  return plate.convertToBlob({ type: 'image/png' })
}
