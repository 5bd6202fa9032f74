/**
 * Reads a subset of Markdown into plain data in two steps. readAgentWords goes through a message
 * line by line and groups the lines into blocks, remembering an open fence and whether the next
 * line has to start a new block. readInlineWords then splits the text of one block into plain and
 * styled parts. Unfinished markup is no error in either: a fence without an end makes a code block
 * up to the end of the text, and "**bold" without its closing asterisks stays plain.
 */
export type WordsBlock =
  | { kind: 'paragraph' | 'heading' | 'code'; text: string }
  | { kind: 'list'; isOrdered: boolean; items: string[] }
  /** The first row names the columns. */
  | { kind: 'table'; rows: string[][] }

export interface WordsPart {
  kind: 'plain' | 'strong' | 'emphasis' | 'code' | 'link'
  text: string
  /** Of a link. */
  address?: string
}

const FENCE = /^\s*(```|~~~)/
const HEADING = /^#{1,6}\s+(.*)$/
const LIST_ITEM = /^\s*([-*+]|\d+[.)])\s+(.*)$/
/**
 * The lazy group leaves a closing pipe outside, so "| a | b |" splits into 'a' and 'b' with no
 * empty cell at the end.
 */
const TABLE_ROW = /^\s*\|(.*?)\|?\s*$/
const TABLE_RULE = /^[\s|:-]+$/
/**
 * Code is tried first, so asterisks between backticks stay literal. Emphasis may not begin with a
 * space, which keeps "2 * 3 * 4" plain.
 */
const INLINE = /`([^`]+)`|\*\*([^*]+)\*\*|\*([^*\s][^*]*)\*|\[([^\]]+)\]\((https?:\/\/[^)\s]+)\)/g

/** What agents write is Markdown: the part of it that they use in a conversation. Half a message reads well, too. */
export function readAgentWords(text: string): WordsBlock[] {
  const blocks: WordsBlock[] = []
  let fence: string | null = null
  let isNewBlock = true
  for (const line of text.split('\n')) {
    const last = blocks.at(-1)
    const mark = FENCE.exec(line)?.[1]
    if (fence !== null && last?.kind === 'code') {
      // A fence ends at the mark that opened it: ~~~ inside a ``` block is content. A newline is
      // added once there is text, so blank lines at the top of the code are dropped.
      if (mark === fence) fence = null
      else last.text += (last.text && '\n') + line
      isNewBlock = true
      continue
    }
    if (mark) {
      fence = mark
      blocks.push({ kind: 'code', text: '' })
      continue
    }
    const heading = HEADING.exec(line)?.[1]
    const [, sign, item] = LIST_ITEM.exec(line) ?? []
    const cells = TABLE_ROW.exec(line)?.[1]
      ?.split('|')
      .map((cell) => cell.trim())
    if (!line.trim()) {
      isNewBlock = true
      continue
    }
    if (heading !== undefined) {
      blocks.push({ kind: 'heading', text: heading })
    } else if (cells) {
      if (isNewBlock || last?.kind !== 'table') blocks.push({ kind: 'table', rows: [cells] })
      else if (!TABLE_RULE.test(line)) last.rows.push(cells)
    } else if (sign !== undefined && item !== undefined) {
      const isOrdered = /\d/.test(sign)
      // A blank line does not end a list: "1. a", an empty line and "2. b" give one list of two
      // items. A change between bullets and numbers does.
      if (last?.kind === 'list' && last.isOrdered === isOrdered) last.items.push(item)
      else blocks.push({ kind: 'list', isOrdered, items: [item] })
    } else if (!isNewBlock && last?.kind === 'paragraph') {
      last.text += `\n${line}`
    } else if (!isNewBlock && last?.kind === 'list') {
      // The unmarked line joins the last item: "- a" followed by "  more" gives the item
      // 'a\nmore'. The pop runs before the push, so the count of items stays the same.
      last.items.push(`${last.items.pop()}\n${line.trim()}`)
    } else {
      blocks.push({ kind: 'paragraph', text: line })
    }
    isNewBlock = heading !== undefined
  }
  return blocks
}

export function readInlineWords(text: string): WordsPart[] {
  const parts: WordsPart[] = []
  let end = 0
  for (const match of text.matchAll(INLINE)) {
    const [whole, code, strong, emphasis, label = '', address] = match
    if (match.index > end) parts.push({ kind: 'plain', text: text.slice(end, match.index) })
    if (code !== undefined) parts.push({ kind: 'code', text: code })
    else if (strong !== undefined) parts.push({ kind: 'strong', text: strong })
    else if (emphasis !== undefined) parts.push({ kind: 'emphasis', text: emphasis })
    else parts.push({ kind: 'link', text: label, address })
    end = match.index + whole.length
  }
  if (end < text.length) parts.push({ kind: 'plain', text: text.slice(end) })
  return parts
}
