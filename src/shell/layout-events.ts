declare module "../core/events" {
  interface Events {
    /** Measures the page and its surroundings anew. */
    ":layout/recalculate-format": {
      readonly "reanalyze-draft?"?: boolean;
      readonly "zoom-changed?"?: boolean;
      readonly "zoom-old-level"?: number;
      readonly "zoom-new-level"?: number;
      readonly x?: number;
    };
  }
}

export {};
