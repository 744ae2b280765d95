/*
 * Turns what a user does to the model groups and the default model of one category into new state
 * and a save. An edit puts its result into the store's state first and then calls
 * `triggerAutoSave`, which builds the list to write from that state, so this order must be kept.
 * Changes to a single group go through `edit`, where returning the very same object means that
 * nothing changed and nothing is saved. Drafts live in the state alone until a first model fills
 * them. Failed saves are handled by the store, which restores the defaults and any deleted group.
 */
import type { ModelFallback } from '../../shared/api/category_settings';
import type { ModelCategory, ModelIdentity } from '../../shared/api/model_records';
import { type CategoryClient, createCategoryStore } from './category_store';
import { validateGroupName } from './group_names';
import { inferModelCategory } from './model_category';
import {
  type EditableModelGroup,
  filledIdOf,
  isDefaultGroup,
  isDraft,
  serializeGroups,
} from './model_groups';
import { identityOf, isCompleteIdentity, isSameModel, nameModel } from './model_identity';
import { getModelsTexts } from './models_texts';

export type MemberTuning = Pick<ModelFallback, 'reasoningEffort' | 'serviceTier'>;

/** The list with the entry at `from` moved to `to`; the same list when there is nothing to move. */
function moveEntry<Entry>(entries: readonly Entry[], from: number, to: number): readonly Entry[] {
  const moved = entries[from];
  // Handing back the same list, not a copy, is what tells `editMembers` that there is nothing to
  // save.
  if (from === to || moved === undefined || entries[to] === undefined) return entries;
  // `to` is the place in the finished list: moving 0 to 2 in `a b c` first leaves `b c`, then puts
  // `a` at 2, giving `b c a`.
  return entries.toSpliced(from, 1).toSpliced(to, 0, moved);
}

/** Changes the groups and the default of one category, and saves every change at once. */
export function createCategoryEditor(category: ModelCategory, client: CategoryClient) {
  const store = createCategoryStore(category, client);
  const { state, set } = store;
  const { notify, formatMessage: t } = client;
  const findGroup = (groupId: string) => state.get().groups.find(({ id }) => id === groupId);
  // Sends the current defaults along, so that the store can fit them to the changed groups.
  const saveGroups = () => store.triggerAutoSave(state.get(), { withGroups: true });

  /** Changes a group, and saves unless nothing is different. */
  function edit(groupId: string, change: (group: EditableModelGroup) => EditableModelGroup): void {
    const group = findGroup(groupId);
    const changed = group && change(group);
    // Also ends here when the group no longer exists.
    if (!changed || changed === group) return;
    set({ groups: state.get().groups.map((other) => (other === group ? changed : other)) });
    // Asks about the group as it was before the change: one that has just lost its last model must
    // still be saved, or its stored copy would stay.
    if (!isDraft(group)) saveGroups();
  }

  function editMembers(
    groupId: string,
    change: (members: readonly ModelFallback[]) => readonly ModelFallback[],
  ): void {
    edit(groupId, (group) => {
      const members = change(group.members);
      // Wrapping an unchanged list in a new group would look like a change to `edit` and cause a
      // needless save.
      return members === group.members ? group : { ...group, members };
    });
  }

  // Makes a real group of a draft and answers with the name it is saved under, for the notice.
  function fillDraft(draft: EditableModelGroup, identity: ModelIdentity): string {
    const typed = draft.name.trim();
    // A name that is refused stays in its field, and the group goes by its model meanwhile.
    const isRefused = typed !== '' && validateGroupName(typed, draft.id, state.get().groups) !== null;
    const name = typed === '' || isRefused ? nameModel(identity) : typed;
    // `name` is what the field shows, `committedName` what is saved. If `slow` is typed but taken,
    // and the model is `b` of `p`, the field keeps `slow` while the group is stored as `p/b`.
    const filled = {
      ...draft,
      id: filledIdOf(draft),
      name: typed || name,
      committedName: name,
      members: [identity],
    };
    const { groups, defaultPrimary, defaultGroupId } = state.get();
    set({ groups: groups.map((group) => (group === draft ? filled : group)) });
    // The first model becomes the default only when there is none yet.
    store.triggerAutoSave(
      { defaultPrimary: defaultPrimary ?? identity, defaultGroupId },
      { withGroups: true },
    );
    return name;
  }

  return {
    category,
    state,
    load: store.load,
    stop: store.stop,
    set,

    createDraftGroup(): void {
      // Not saved, since it has no model yet. It is put first in the list.
      const draft = {
        id: `draft_${Date.now()}`,
        name: '',
        committedName: '',
        members: [],
        degradeEnabled: true,
      };
      set({ groups: [draft, ...state.get().groups] });
    },

    /** A first group of two models: the default one, or the given one, and another that takes over. */
    createChainGroup(model: ModelIdentity): void {
      const { groups, defaultPrimary, catalog } = state.get();
      const identity = identityOf(model);
      const primary = defaultPrimary ?? identity;
      // The given model is tried first, and its category isn't questioned; models from the catalog
      // must belong to this category. The given one drops out when it is the primary itself.
      const fallback = [identity, ...catalog]
        .filter((entry) => isCompleteIdentity(entry))
        .find(
          (entry) =>
            !isSameModel(entry, primary) && (entry === identity || inferModelCategory(entry) === category),
        );
      const name = getModelsTexts().chainName(nameModel(primary));
      // With no second model to be found, the group begins with the primary alone.
      const group: EditableModelGroup = {
        id: `grp_${Date.now()}`,
        name,
        committedName: name,
        members: [primary, ...(fallback ? [identityOf(fallback)] : [])],
        degradeEnabled: true,
      };
      set({ groups: [...groups, group] });
      saveGroups();
      notify.success(getModelsTexts().chainCreated);
    },

    addModelToGroup(groupId: string, model: ModelIdentity): void {
      const group = findGroup(groupId);
      if (!group || !isCompleteIdentity(model)) return;
      const identity = identityOf(model);
      // The wire protocol makes no difference here: `b` over another protocol is still `b` and
      // isn't added twice.
      const position = group.members.findIndex((member) => isSameModel(member, identity));
      if (position >= 0) {
        const isPrimary = position === 0;
        notify.info(
          t(isPrimary ? 'settings.space.modelAlreadyGrouped' : 'settings.space.modelAlreadyInFallback'),
        );
        return;
      }
      // Settled before the edit, for the notice only. A group whose name field is blank goes by
      // its first model; for a draft, `fillDraft` decides.
      let name = group.name.trim() || (group.members[0] ? nameModel(group.members[0]) : '');
      if (isDraft(group)) name = fillDraft(group, identity);
      else editMembers(groupId, (members) => [...members, identity]);
      notify.success(
        t('settings.space.modelDragAddedToGroupToast', { model: nameModel(identity), group: name }),
      );
    },

    /** Whoever comes first is the primary. */
    moveMember: (groupId: string, from: number, to: number) =>
      editMembers(groupId, (members) => moveEntry(members, from, to)),

    /** A group that loses its last member is a draft again. */
    removeMember: (groupId: string, position: number) =>
      editMembers(groupId, (members) => (members[position] ? members.toSpliced(position, 1) : members)),

    // Only the settings present in `tuning` are replaced; the others of that member stay.
    setMemberTuning: (groupId: string, position: number, tuning: MemberTuning) =>
      editMembers(groupId, (members) =>
        members.map((member, index) => (index === position ? { ...member, ...tuning } : member)),
      ),

    setDegradeEnabled: (groupId: string, degradeEnabled: boolean) =>
      edit(groupId, (group) => ({ ...group, degradeEnabled })),

    async deleteGroup(groupId: string): Promise<void> {
      const group = findGroup(groupId);
      if (!group) return;
      const { groups, keptPrimaries } = state.get();
      // Must be asked before the group leaves the state.
      const isDefault = isDefaultGroup(group, state.get());
      const remaining = groups.filter((other) => other !== group);
      set({ groups: remaining });
      // A draft was never stored, so there is nothing to write.
      if (isDraft(group)) return;
      if (!isDefault) {
        saveGroups();
        return;
      }
      // The next default is the first entry that would be written, so drafts are passed over. When
      // no group is left it may be a plain choice, which has no id: its model becomes the default
      // and the group null.
      const [first] = serializeGroups(remaining, keptPrimaries);
      const isSaved = await store.triggerAutoSave(
        { defaultPrimary: first ? identityOf(first) : null, defaultGroupId: first?.id ?? null },
        { withGroups: true },
      );
      // Told only once the new default is really stored; after a failure the group is back on the
      // screen.
      if (isSaved) notify.info(t('settings.space.groupDeletedFallbackToast'));
    },

    // Runs while the user types, so it neither checks nor saves; `commitGroupName` does both.
    typeGroupName(groupId: string, name: string): void {
      set({
        groups: state.get().groups.map((group) => (group.id === groupId ? { ...group, name } : group)),
      });
    },

    /** A name that can't be saved stays in its field, with what is wrong with it. */
    commitGroupName: (groupId: string) =>
      edit(groupId, (group) => {
        const name = group.name.trim();
        const isUnchanged = name === group.committedName.trim();
        // Returning the same group skips the save and leaves the typed text as it is.
        if (isUnchanged || validateGroupName(name, groupId, state.get().groups)) return group;
        return { ...group, name, committedName: name };
      }),

    /** An audio model also takes a voice. */
    setDefaultModel(model: ModelIdentity, voice?: string): void {
      if (!isCompleteIdentity(model)) return;
      // Choosing a model by itself lets go of the default group.
      const defaults = { defaultPrimary: identityOf(model), defaultGroupId: null };
      // Without a voice, one that is still waiting to be written is kept.
      store.triggerAutoSave(defaults, { withGroups: false, voice });
    },

    // The current defaults are sent again unchanged, because each write carries them.
    saveVoice: (voice: string) => store.triggerAutoSave(state.get(), { withGroups: false, voice }),

    setDefaultGroup(groupId: string): void {
      // A group without models can't be the default: it has no primary to offer.
      const primary = findGroup(groupId)?.members[0];
      if (!primary) return;
      store.triggerAutoSave(
        { defaultPrimary: identityOf(primary), defaultGroupId: groupId },
        { withGroups: false },
      );
    },
  };
}

export type CategoryEditor = ReturnType<typeof createCategoryEditor>;
