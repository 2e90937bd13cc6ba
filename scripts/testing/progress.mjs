const EVERY_MS = 30_000;

/** A reporter of Vitest that says in whole lines, which a log shows too, how far the run has come. */
export default class Progress {
  #files = 0;
  #passed = 0;
  #failed = 0;
  #timer;

  onTestRunStart({ length: allFiles }) {
    const start = performance.now();
    this.#timer = setInterval(() => {
      const minutes = ((performance.now() - start) / 60_000).toFixed(1);
      console.log(
        `${minutes} min: ${this.#files} of ${allFiles} files, ${this.#passed} tests good${this.#failed > 0 ? `, ${this.#failed} bad` : ""}`,
      );
    }, EVERY_MS);
  }

  onTestCaseResult(test) {
    const { state } = test.result();
    if (state === "passed") this.#passed += 1;
    if (state === "failed") this.#failed += 1;
  }

  onTestModuleEnd() {
    this.#files += 1;
  }

  onTestRunEnd() {
    clearInterval(this.#timer);
  }
}
