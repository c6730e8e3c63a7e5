/*
 * Makes phrases that people can copy by hand, and brings what they type back to the form in which
 * it was made. The four words are drawn independently with the random source of `node:crypto`, so
 * one may come up twice. What is typed is put in lower case, and each run of spaces or hyphens
 * becomes one hyphen: "Amber  anchor - Ice kite" turns into "amber-anchor-ice-kite". A typed
 * phrase has to pass through this before it is compared with a made one or looked up.
 */
import { randomInt } from "node:crypto";

/**
 * Each word must consist of lower-case letters alone. A capital would be lost in
 * `normalisePhrase`, so that the phrase no longer matched, and a space would cut the word in two
 * here. The text is split at white space, line breaks included; without the trim, the breaks at
 * both ends would add empty words to the draw. The length is read at each draw, so words can be
 * added or taken out freely, and phrases made before still normalise as they did, because that
 * step doesn't consult the list. A word listed twice would be drawn twice as often.
 */
const WORDS = `
  acorn actor agile alarm album alley almond amber anchor angel ankle apple apron arch arctic arena armor
  arrow artist ash aspen atlas attic autumn avenue award axis bacon badge bagel baker ballad bamboo banana
  banjo barley barn barrel basil basin basket beach beacon beaver bench berry birch bishop bison blue
  board book boot border bottle bowl branch brass bread breeze brick bridge bright broom brown brush
  bubble bucket bugle bundle butter button cabin cactus camel camera camp canal candle canoe canvas canyon
  cargo carpet carrot castle cedar cello cement chalk chapel cheese cherry chess cinema circle circus
  citrus clay cliff clock cloud clover coach coast cobalt cocoa coffee comet copper coral corner cotton
  cousin coyote crane crater crayon cream creek crown cup cushion cypress dairy daisy dance dawn deer
  delta denim desert diary diesel dinner dolphin domino donkey door dragon drawer dream drum dune eagle
  early earth easel echo eight elbow elder elm ember emerald engine evening falcon family farmer feather
  fern ferry fiddle field fig fire fish flag flame flannel flint flower flute forest fossil fox frame
  freckle friend frost fruit gallery garden garlic garnet gate gazelle geyser giant ginger giraffe glacier
  glass globe glove goat gold gondola goose grain granite grape grass gravel green guitar gull hammer
  hammock harbor harp harvest hat hawk hazel heart hedge helmet herb heron hickory hill honey hood horizon
  horse hotel house hummus hunter husky ice igloo indigo ink iris iron island ivory ivy jacket jade jaguar
  jar jasmine jazz jelly jersey jewel jigsaw journal jungle juniper kayak kennel kettle kiosk kitchen kite
  kitten kiwi koala ladder lagoon lake lantern larch lark lasso laundry lava lawn leaf lemon lentil
  leopard letter library lilac lily lime linen lion lizard llama lobster locket log lotus lumber lunar
  lynx magnet mango maple marble market marsh meadow melon mesa metal meteor mill mint mirror mitten
  monkey moon moose morning mosaic moss muffin mural museum music mustard napkin navy nectar needle nest
  nickel noodle north nutmeg oak oasis oat ocean octopus olive onion opal opera orange orbit orchard
  orchid otter oven owl oyster paddle palace palm panda paper parade parrot pasta path peach peanut pear
  pebble pelican pencil penguin pepper piano picnic pigeon pillow pilot pine pirate planet plaza plum
  pocket poem pond poplar poppy porch potato prairie prism puddle pumpkin puppet purple puzzle quartz
  quill quilt rabbit raccoon radio radish raft rain raisin ranch raven reef ribbon rice river robin rocket
  rooster rope rose ruby saddle saffron sail salmon sand satin saucer scarf school scooter seal season
  seed shadow shell shelter shore silk silver sister sketch sky slipper snow socket sofa soil south spark
  sparrow spice spider spinach spiral spoon spring spruce squash stable star station steam stone storm
  stream street studio sugar summer sun sunset swan sweater swing table tailor tango teapot temple tennis
  theater thistle thunder tiger timber toast tomato torch tower trail train tree trumpet tulip tundra
  tunnel turtle twig valley vanilla velvet village vine violet violin walnut walrus water wave west whale
  wheat wheel willow window winter wolf wood wool yard yellow zebra zephyr zinc
`
  .trim()
  .split(/\s+/);

/** Four words that a person can read from one screen and type on another. */
export const randomPhrase = (): string =>
  Array.from({ length: 4 }, () => WORDS[randomInt(WORDS.length)]!).join("-");

/** The phrase as it was made, however it was typed or pasted. */
export const normalisePhrase = (typed: string): string =>
  typed
    .trim()
    .toLowerCase()
    .split(/[\s-]+/)
    .join("-");
