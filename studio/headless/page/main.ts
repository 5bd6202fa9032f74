import { installHarness } from './install'

installHarness()
