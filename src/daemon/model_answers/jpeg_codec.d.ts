declare module '@cornerstonejs/codec-libjpeg-turbo-8bit/wasmjs' {
  interface Frame {
    width: number;
    height: number;
    bitsPerSample: number;
    /** 1 for shades of grey, 3 for colours. */
    componentCount: number;
    isSigned: boolean;
  }

  interface Decoder {
    getEncodedBuffer(length: number): Uint8Array;
    /** Throws for what is no picture, and for colours of printers. */
    decode(): void;
    readHeader(): void;
    getFrameInfo(): Frame;
    /** Lasts as long as nothing else is done. */
    getDecodedBuffer(): Uint8Array;
  }

  interface Encoder {
    getDecodedBuffer(frame: Frame): Uint8Array;
    setQuality(percent: number): void;
    setProgressive(isProgressive: boolean): void;
    /** 0 keeps all colours, and 2 those of every other pixel and row. */
    setSubSampling(kind: number): void;
    encode(): void;
    getEncodedBuffer(): Uint8Array;
  }

  export default function load(options: { wasmBinary: Uint8Array }): Promise<{
    JPEGDecoder: new () => Decoder;
    JPEGEncoder: new () => Encoder;
  }>;
}

/** The file as a `data:` address. */
declare module '@cornerstonejs/codec-libjpeg-turbo-8bit/wasm?url&inline' {
  const address: string;
  export default address;
}
