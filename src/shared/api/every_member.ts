/** For a list of a record's members: the compiler refuses it as long as it lacks one, and says which. */
export const everyMember =
  <Whole>() =>
  <const Names extends readonly (keyof Whole)[]>(
    names: Names &
      (keyof Whole extends Names[number] ? unknown : { missing: Exclude<keyof Whole, Names[number]> }),
  ): Names =>
    names;

/** For a record that is built in one place: the compiler asks for each member, also for those that may be missing. */
export type WithEveryMember<Whole> = { [Name in keyof Required<Whole>]: Whole[Name] };
