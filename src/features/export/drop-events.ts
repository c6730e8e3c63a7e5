declare module "@client/core/loop/events" {
  interface Events {
    /** Files were dropped where drafts can be imported; without `ok?` this is no place for them. */
    ":import/drop-files": {
      readonly "ok?": boolean;
      readonly files: readonly File[];
      readonly target?: string;
    };
  }
}

export {};
