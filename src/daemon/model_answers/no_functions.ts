/** The user has to learn why a lead hands out no work, and a member writes no file. */
export const NO_FUNCTIONS = `

Your model can call none of the functions that are spoken of here, so don't act as if you had: where one is needed, say that another model has to be chosen.`;
