import type { Rect } from '@/base/geometry'
import type { ContainerLayout } from '@/document/records'

/** A layer's box in its group's own frame, by its centre. */
export interface LayoutMember extends Rect {
  id: string
  /** Of a clip that was cut: the pieces share one place, as they follow each other. */
  piece?: ClipPiece
}

interface ClipPiece {
  clip: string
  from: number
  to: number
}

/** As large as the largest of its members. */
export interface LayoutSlot extends LayoutMember {
  members: LayoutMember[]
}

export function mergeClipPieceSlots(members: readonly LayoutMember[]): LayoutSlot[] {
  const slots: LayoutSlot[] = []
  for (const member of members) {
    const { piece } = member
    const slot =
      piece &&
      slots.find(({ members: others }) =>
        others.every(
          (other) =>
            other.piece?.clip === piece.clip &&
            (other.piece.to <= piece.from || other.piece.from >= piece.to),
        ),
      )
    if (!slot) {
      slots.push({ ...member, members: [member] })
      continue
    }
    slot.members.push(member)
    slot.width = Math.max(slot.width, member.width)
    slot.height = Math.max(slot.height, member.height)
  }
  return slots
}

/** As they lie: from left to right, from top to bottom, or row after row. */
export function orderLayoutSlots(
  direction: ContainerLayout['direction'],
  slots: readonly LayoutSlot[],
): LayoutSlot[] {
  if (direction === 'row') return slots.toSorted(byX)
  const downwards = slots.toSorted((a, b) => a.y - b.y)
  if (direction === 'column') return downwards
  const rows: LayoutSlot[][] = []
  for (const slot of downwards) {
    const row = rows.at(-1)
    const first = row?.[0]
    if (first && slot.y - first.y < Math.min(slot.height, first.height) / 2) row.push(slot)
    else rows.push([slot])
  }
  return rows.flatMap((row) => row.sort(byX))
}

function byX(a: LayoutSlot, b: LayoutSlot): number {
  return a.x - b.x
}
