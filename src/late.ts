// What a first look at the desk or a draft doesn't need. Each feature says in its own late.ts what it brings.
import.meta.glob("./features/*/late.ts", { eager: true });

export {};
