/*
 * Lists the looks as tiles for one clip, the suggested ones in a section before the rest. One
 * preview sample serves both purposes: it is measured for the suggestions and handed to the tiles
 * to be graded. A click replaces the clip's grade with the parameters of the look, or removes the
 * effect if that look is already applied. Which look is applied is worked out from the stored
 * parameters on every render and not kept in state.
 */
import { Sparkles } from 'lucide'
import { useMemo, useState } from 'react'
import { removeEffect } from '@/document/core/item-commands'
import type { TimelineItem } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { GradeClipboardStore } from '@/effects/color/grade-clipboard'
import { gradeOfLook, LOOK_EFFECT_TYPE, LOOKS, type Look } from '@/effects/color/looks'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { referencePlate } from '../presets/reference-plate'
import { type GradeEffect, replaceGrade, useGradeEffect } from './grade-effect'
import { GRADED_TILE } from './graded-pictures'
import { useLookPreviewSample } from './look-preview-sample'
import { measureLookStatistics, suggestLooks } from './look-statistics'
import { LookTile } from './look-tile'
import './looks-panel.css'
import { pixelsOf } from './shown-picture'
import { useIsUnderPlayhead } from './under-playhead'

const SuggestedIcon = createIcon(Sparkles, 'SuggestedIcon')

/** Ready-made grades, those first that suit the picture. */
export function LooksPanel({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const grade = useGradeEffect(item, LOOK_EFFECT_TYPE)
  // The id of one look, held here rather than in the tiles, so that no two tiles are hovered at
  // once.
  const [hovered, setHovered] = useState<string | null>(null)
  const isShown = useIsUnderPlayhead(item)
  const sample = useLookPreviewSample({
    itemId: item.id,
    mediaId: item.mediaId,
    isUngradedShown: isShown && !GradeClipboardStore.getState().hasClipGrade(item),
    ...GRADED_TILE,
  })
  // Reading and measuring pixels is repeated only for a new sample. Without a sample, or with one
  // too small to measure, the list is empty: then both headings vanish and all looks stand in one
  // section. The reference plate shown meanwhile is not measured.
  const suggested = useMemo(() => {
    const statistics = sample && measureLookStatistics(pixelsOf(sample))
    return statistics ? suggestLooks(statistics) : []
  }, [sample])
  const applied = LOOKS.find((look) => isApplied(grade, look))

  const tilesOf = (looks: readonly Look[]) => (
    <div>
      {looks.map((look) => (
        <LookTile
          key={look.id}
          look={look}
          sample={sample ?? referencePlate()}
          selected={look === applied}
          hovered={hovered === look.id}
          onHoverChange={(isHovered) => setHovered(isHovered ? look.id : null)}
          onSelect={() =>
            look === applied ? removeEffect(item.id, grade.entry.id) : replaceGrade(grade, gradeOfLook(look))
          }
        />
      ))}
    </div>
  )
  // Compares by identity, which works because the suggestions are the very objects of LOOKS.
  const others = LOOKS.filter((look) => !suggested.includes(look))
  return (
    <div className="quobrix-looks-panel">
      {suggested.length > 0 && (
        <section>
          <h3>
            <SuggestedIcon />
            {translate('editor.colorPanel.suggestedLooks')}
          </h3>
          {tilesOf(suggested)}
        </section>
      )}
      <section>
        {suggested.length > 0 && <h3>{translate('editor.colorPanel.otherLooks')}</h3>}
        {tilesOf(others)}
      </section>
    </div>
  )
}

function isApplied({ entry, isDraft }: GradeEffect, look: Look): boolean {
  if (isDraft) return false
  const stored = completeEffectParams(LOOK_EFFECT_TYPE, entry.effect.params)
  // Strict equality over the parameters the look sets: if one of them is moved from 0.2 to 0.21,
  // the tile is no longer selected. Stored parameters the look does not name are ignored.
  return Object.entries(gradeOfLook(look)).every(([param, value]) => stored[param] === value)
}
