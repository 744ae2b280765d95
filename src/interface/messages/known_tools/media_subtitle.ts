/*
 * Builds the line under a media call from the arguments that are present. Speech and music have
 * their own forms; other calls get file name, dimensions, reference material and prompt, with
 * video and image differing in what counts as material. The helpers return an empty string for
 * what a call doesn't give, and join drops such parts together with their separators.
 */
import { inLocale } from '../../texts/bilingual_text';
import { truncateValue } from '../tool_text';
import { type DescribedCall, fileNameOf, pickArgument } from './call_arguments';

/** A short description of the picture, film or sound that a call asks for. */
export function mediaGenerationSubtitle(call: DescribedCall): string {
  const cut = (names: string, length: number) => truncateValue(pickArgument(call, names), length);
  // Not used for speech, which puts the text before the prompt and allows it a longer cut.
  const prompt = cut('prompt text subject description lyrics', 28);
  switch (call.name) {
    case 'audio.generate':
      return join(' · ', [cut('voice', 24), cut('text prompt', 36)]);
    case 'music.generate': {
      // Only the boolean true counts; a missing argument or the string "true" is shown as vocals.
      const isInstrumental = pickArgument(call, 'instrumental') === true;
      const voice = isInstrumental ? { zh: '纯音乐', en: 'Instrumental' } : { zh: '人声', en: 'Vocals' };
      return join(' · ', [cut('title style', 24), inLocale(voice), prompt]);
    }
    default: {
      const fileName = fileNameOf(pickArgument(call, 'outputPath output_path path'));
      const isVideo = call.name === 'video.generate';
      const material = isVideo ? videoMaterial(call) : imageMaterial(call);
      return join(' · ', [fileName, dimensions(call, isVideo), material, prompt]);
    }
  }
}

const join = (separator: string, parts: readonly string[]): string => parts.filter(Boolean).join(separator);

function dimensions(call: DescribedCall, isVideo: boolean): string {
  const sizes = ['aspectRatio aspect_ratio', 'size', 'resolution'].map((names) =>
    String(pickArgument(call, names) ?? '').trim(),
  );
  const duration = isVideo ? pickArgument(call, 'durationSeconds duration') : undefined;
  // The Set shows a value once when two arguments repeat it: size and resolution both "1080p",
  // with aspect ratio "16:9" and duration 5, give "16:9 1080p 5s".
  return join(' ', [...new Set(sizes), duration === undefined ? '' : `${duration}s`]);
}

function imageMaterial(call: DescribedCall): string {
  const images = pickArgument(call, 'referenceImages reference_images');
  if (!Array.isArray(images)) return '';
  return inLocale({ zh: `垫图×${images.length}`, en: `reference images ×${images.length}` });
}

const referenceLists = [
  'references',
  'referenceImages',
  'reference_images',
  'referenceVideos',
  'reference_videos',
  'referenceAudios',
  'reference_audios',
];

function videoMaterial(call: DescribedCall): string {
  // Looks up each spelling by itself, so that lists given side by side add up: two references and
  // one referenceVideos entry make 3. Values that aren't arrays count as 0.
  const count = referenceLists
    .map((name) => pickArgument(call, name))
    .reduce((sum: number, list) => sum + (Array.isArray(list) ? list.length : 0), 0);
  const references = count > 0 ? inLocale({ zh: `参考×${count}`, en: `references ×${count}` }) : '';
  return join(' ', [references, givenFrames(call)]);
}

function givenFrames(call: DescribedCall): string {
  // Only the presence of a frame matters here; its value isn't shown.
  const first = pickArgument(call, 'firstFrame first_frame') !== undefined;
  const last = pickArgument(call, 'lastFrame last_frame') !== undefined;
  if (first && last) return inLocale({ zh: '首尾帧', en: 'first and last frame' });
  if (first) return inLocale({ zh: '首帧', en: 'first frame' });
  return last ? inLocale({ zh: '尾帧', en: 'last frame' }) : '';
}
