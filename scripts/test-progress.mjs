// @ts-check
/** Tells the process that started the run which test files it has, and what becomes of each. */
export default class TestProgress {
  /** @param {readonly { moduleId: string }[]} specifications */
  onTestRunStart(specifications) {
    process.send?.({ files: specifications.map(({ moduleId }) => moduleId) })
  }

  onTestCaseResult() {
    process.send?.({})
  }

  /** @param {{ moduleId: string, ok(): boolean }} testModule */
  onTestModuleEnd(testModule) {
    process.send?.(testModule.ok() ? { passed: testModule.moduleId } : {})
  }
}
