import { listLatestPictures, listMissingPictures, listPictures, type Picture } from './pictures';
import type { Prompt, Question } from './question';
import type { RequestForm } from './request_form';
import type { SmallerPictures } from './smaller_pictures';

/** Tells the user which pictures a model does without, and which it gets in a smaller form. */
export class PictureNews {
  /** Why services wouldn't take pictures, by the ids of both. */
  private readonly reasons = new Map<string, string>();

  constructor(private readonly smallerPictures: SmallerPictures) {}

  /** `refusal` is what the service has said of its pictures in answer to this question. */
  async tell(
    serviceId: string,
    { messages }: Prompt,
    form: RequestForm,
    refusal: string,
    { tellOfPicture }: Question,
  ): Promise<void> {
    const reasonOf = (picture: Picture) => this.reasons.get(`${serviceId}/${picture.id}`);
    const missing = listMissingPictures(messages, form, reasonOf);
    const { seesPictures, mostPictureBytes, refusedPictures } = form;
    for (const picture of seesPictures ? missing : listPictures(messages)) {
      this.reasons.set(`${serviceId}/${picture.id}`, refusal || (reasonOf(picture) ?? ''));
    }
    for (const picture of missing) await tellOfPicture?.(picture, reasonOf(picture) ?? '');
    if (!seesPictures || mostPictureBytes === null) return;
    for (const picture of listLatestPictures(messages)) {
      const isSmaller = picture.bytes > mostPictureBytes && this.smallerPictures.has(picture.id);
      if (isSmaller && !refusedPictures.includes(picture.id)) await tellOfPicture?.(picture, null);
    }
  }
}
