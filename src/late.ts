// What a first look at the desk or a draft doesn't need. Each folder says in its own late.ts what it brings.
import.meta.glob(["./client/*/late.ts", "./features/*/late.ts"], { eager: true });

export {};
