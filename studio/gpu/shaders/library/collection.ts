/*
 * Joins the three shader lists into one: generators first, then effects, then transitions.
 */
import type { LibraryShader } from '../../records'
import { effects } from './effects'
import { generators } from './generators'
import { transitions } from './transitions'

export const libraryShaders: readonly LibraryShader[] = [...generators, ...effects, ...transitions]
